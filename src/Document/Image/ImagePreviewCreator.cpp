/*
 * Makes small pictures of a document at hand or of the pages of an image file. Open has to come
 * before the methods that take a page number or count pages, as they work on the file it keeps.
 * PDF pages are rendered to the wanted size straight away, while pages of other files are read as
 * images, made into a document and then fitted. The size of a page's preview can be had without
 * making it.
 */
#include "Document/Image/ImagePreviewCreator.h"

#include "Document/Pdf/PasswordCallbacks.h"

#include <DocumentProcessing/IImageDocumentEditor.h>
#include <Image/IImageServices.h>
#include <Image/IImageTransformationServices.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using VObj::Verify;

namespace {

// The chain stays empty when fitting needs no converter, so callers get a chain in either case.
// The size in the result is the one that was asked for, which the image itself may not fill.
CPagePreview MakePreviewImage(const VObj::CPtr<Image::IImage>& image, const VObj::CSize& size) {
    Verify(size.width >= 1 && size.height >= 1);
    const auto services = VObj::CreateObject<Image::IImageTransformationServices>(u"Image.ImageTransformationServices");
    const auto chain = VObj::CreateObject<Image::ICompoundCoordinatesConverter>(u"Image.CompoundCoordinatesConverter");
    const Image::CChangedImage fitted = services->Fit(image, size);
    if (fitted.converter) {
        chain->Append(*fitted.converter);
    }
    return {fitted.image ? fitted.image : image, chain, size};
}

/// That of the picture that the page gets, whose pixels are square, unlike those of many faxes.
VObj::CSize GetPictureSize(const Image::IImageInfo& page) {
    // The coarser direction is stretched to the finer resolution. A fax of 1728 x 1143 pixels at
    // 204 x 98 dots per inch keeps its width and gets the height 1143 * 204 / 98 = 2379, rounded
    // down. The product is formed in 64 bits so that it can't overflow.
    const int32_t finer = std::max(page.GetHorizontalResolution(), page.GetVerticalResolution());
    const auto stretch = [finer](int32_t length, int32_t resolution) {
        return static_cast<int32_t>(int64_t{length} * finer / resolution);
    };
    return {stretch(page.GetSize().width, page.GetHorizontalResolution()),
            stretch(page.GetSize().height, page.GetVerticalResolution())};
}

}  // namespace

CPagePreview CImagePreviewCreator::CreatePreviewOf(const ImageDocument::IImageDocument& document,
                                                   const VObj::CSize& size) {
    return MakePreviewImage(document.GetImage(), size);
}

void CImagePreviewCreator::Open(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password, bool isGrayWanted) {
    // Comes first so that no earlier file stays open if opening the new one fails.
    Close();
    file = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices")
               ->Open(path, VObj::Make<COpenPDFPasswordCallback>(password));
    isGray = isGrayWanted;
}

int32_t CImagePreviewCreator::GetPageCount() {
    return file->GetPageCount();
}

// Pages count from 0, so the page count itself is already out of range.
void CImagePreviewCreator::CheckPage(int32_t page) {
    Verify(page >= 0 && page < GetPageCount());
}

CPagePreview CImagePreviewCreator::CreatePagePreview(int32_t page, const VObj::CSize& size) {
    CheckPage(page);
    const auto pdf = VObj::As<Image::IPdfImageFile>(file);
    if (!pdf) {
        const auto tools =
            VObj::CreateObject<ImageDocument::ILegacyDocumentTools>(u"DocumentProcessing.LegacyDocumentTools");
        return CreatePreviewOf(*tools->Make(file->GetPageImage(page)), size);
    }
    const VObj::CPtr<Image::IImage> image = pdf->RenderToFit(page, size);
    // Only color is turned to gray; a black-and-white page stays as it is.
    const bool losesColors = isGray && image->GetColorType() == Image::EColorType::Color;
    return MakePreviewImage(losesColors ? image->ConvertTo(Image::EColorType::Gray) : image, size);
}

// Works from the page's information alone and doesn't read or render the image.
VObj::CSize CImagePreviewCreator::GetPagePreviewSize(int32_t page, const VObj::CSize& size) {
    CheckPage(page);
    if (const auto pdf = VObj::As<Image::IPdfImageFile>(file)) {
        return pdf->GetSizeToFit(page, size);
    }
    const VObj::CSize image = GetPictureSize(*file->GetPageInfo(page));
    // Small pages aren't enlarged: 800 x 600 within 1000 x 1000 stays 800 x 600, while 1200 x 600
    // goes to FitSize because one side is too long.
    const bool isSmall = image.width <= size.width && image.height <= size.height;
    return isSmall ? image : Image::FitSize(image, size);
}

}  // namespace Kavari
