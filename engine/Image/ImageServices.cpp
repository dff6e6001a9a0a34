#include "Image/ImageServices.h"

#include "Image/ImageInfo.h"
#include "Image/ShownFormats.h"

#include <PdfService/IPdfServices.h>

#include <VObj/Errors/ImageErrors.h>
#include <VObj/Files/File.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Image {

static VObj::CPtr<IImaging> GetImaging() {
    return VObj::CreateObject<IImaging>(u"Image.Imaging");
}

/// Whether the module for PDF files opens it.
static bool IsShownFile(VObj::CUnicodeStringView path) {
    VObj::CFile file(path, VObj::EOpen::Read);
    return RecognizeShownFormat(file) != EFileFormat::Unknown ||
           VObj::CreateObject<PdfService::IPdfServices>(u"PdfService.IPdfServices")->IsPdf(file);
}

VObj::CPtr<IImageFile> CImageServices::Open(VObj::CUnicodeStringView path,
                                            const VObj::CPtr<IImagePasswordCallback>& callback) {
    if (!IsShownFile(path)) {
        return VObj::CreateObject<IImageFileOpener>(u"Image.FileOpener")->Open(path, callback);
    }
    if (!formats->FindFormat(EFileFormat::Pdf)->CanOpen()) {
        VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, path);
    }
    wasPdfOpened = true;
    return VObj::CreateObject<IImageFileOpener>(u"Image.PdfFileOpener")->Open(path, callback);
}

void CImageServices::ReleaseMemory() {
    if (wasPdfOpened) {  // or else there is no module yet that could keep something
        VObj::CreateObject<IImageFileOpener>(u"Image.PdfFileOpener")->ReleaseMemory();
    }
}

VObj::CPtr<IImageInfo> CImageServices::MakeInfo(VObj::CSize size, int32_t horizontalResolution,
                                                int32_t verticalResolution) {
    VObj::Verify(size.width > 0 && size.height > 0);
    constexpr int32_t usual = 300;
    const auto info = VObj::Make<CImageInfo>();
    info->SetData({.size = size,
                   .horizontalResolution = horizontalResolution < 1 ? usual : horizontalResolution,
                   .verticalResolution = verticalResolution < 1 ? usual : verticalResolution,
                   .metadata = {}});
    return info;
}

VObj::CPtr<IImage> CImageServices::FromDib(std::span<const uint8_t> dib, int32_t horizontalResolution,
                                           int32_t verticalResolution) {
    return GetImaging()->FromDib(dib, horizontalResolution, verticalResolution);
}

VObj::CPtr<IImage> CImageServices::FromRows(const IImageInfo& info, IRLEImageFetcher& fetcher) {
    return GetImaging()->FromRows(info, fetcher);
}

VObj::CPtr<IImage> CImageServices::FromRows(const IImageInfo& info, IGrayImageFetcher& fetcher) {
    return GetImaging()->FromRows(info, fetcher);
}

VObj::CPtr<IImage> CImageServices::FromRows(const IImageInfo& info, IRGBImageFetcher& fetcher) {
    return GetImaging()->FromRows(info, fetcher);
}

VObj::CPtr<Kavari::CRLEImageData> CImageServices::ToRuns(const IImage& image) {
    return GetImaging()->ToRuns(image);
}

VObj::CPtr<IImage> CImageServices::FromRuns(const Kavari::CRLEImageData& runs, int32_t resolution) {
    return GetImaging()->FromRuns(runs, resolution);
}

VObj::CArray<Kavari::CBlockColor> CImageServices::GetRegionColors(const ImageDocument::IImageDocument& document,
                                                                  const VObj::CArray<VObj::CPtr<IRegion>>& regions) {
    return GetImaging()->GetRegionColors(document, regions);
}

CChangedImage CImageServices::Modify(const VObj::CPtr<IImage>& image, const VObj::CPtr<IImage>& blackAndWhite,
                                     const IImageModification& modification) {
    return GetImaging()->Modify(image, blackAndWhite, modification);
}

}  // namespace Image
