#include "Document/Image/SourceImageFile.h"

#include <Image/IImageServices.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/IImagePreprocessOptions.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

VObj::CPtr<Image::IImageFile> OpenSourceImageFile(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password,
                                                  const IDocumentOptions& options) {
    const auto services = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
    VObj::CPtr<Image::IImageFile> file = services->Open(path, VObj::Make<COpenPDFPasswordCallback>(password));
    if (const auto tiff = VObj::As<Image::ITiffImageFile>(file)) {
        tiff->SetToleratedLines(options.GetPreprocessOptions()->GetTiffMaxBrokenLastLines());
    }
    return file;
}

CBatchPageSourceImageInfo MakeSourceImageInfo(const Image::IImage& image, const Image::IImageFile*) {
    const VObj::CPtr<Image::IImageInfo> info = image.GetInfo();
    CBatchPageSourceImageInfo result;
    result.size = info->GetSize();
    result.resolution = {info->GetHorizontalResolution(), info->GetVerticalResolution()};
    return result;
}

}  // namespace Kavari
