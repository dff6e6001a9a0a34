#include "Image/ImageFormats.h"

#include "Image/IImaging.h"
#include "ServiceCalls.h"

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Image {

namespace {

/// What hosts' save formats ask for, for black-and-white, grey and colour images.
constexpr int32_t BmpVariants[] = {1, 3, 6};
constexpr int32_t GifVariants[] = {1, 8};
constexpr int32_t JpegVariants[] = {1, 2};
constexpr int32_t DjVuVariants[] = {1, 2, 3};
constexpr int32_t Jbig2Variants[] = {-1};
constexpr int32_t PcxVariants[] = {1, 4, 5};
constexpr int32_t PngVariants[] = {5, 8, 12};
constexpr int32_t TiffVariants[] = {1, 3, 4, 5, 6, 7, 8, 9, 10, 12, 13, 14, 15, 16, 17, 18};

constexpr CFormatRow Rows[] = {
    {EFileFormat::Bmp, u"bmp dib", false, BmpVariants},
    {EFileFormat::Dcx, u"dcx", true, PcxVariants},
    {EFileFormat::DjVu, u"djvu djv", false, DjVuVariants},
    {EFileFormat::Gif, u"gif", false, GifVariants},
    {EFileFormat::Jpeg, u"jpg jpeg jpe jfif", false, JpegVariants},
    {EFileFormat::Jpeg2000, u"jp2 j2k jpx", false, JpegVariants},
    {EFileFormat::Jbig2, u"jb2 jbig2", false, Jbig2Variants},
    {EFileFormat::Pcx, u"pcx", false, PcxVariants},
    {EFileFormat::Png, u"png", false, PngVariants},
    {EFileFormat::Tiff, u"tif tiff", true, TiffVariants},
    {EFileFormat::Wdp, u"wdp hdp jxr", false, {}},
    {EFileFormat::Xps, u"xps oxps", true, {}},
    {EFileFormat::WebP, u"webp", false, {}},
    {EFileFormat::Pnm, u"pnm pbm pgm ppm", false, {}},
};

class CImageSaveParams final : public IImageSaveParams {
public:
    explicit CImageSaveParams(int32_t formatVariant) : variant(formatVariant) {}

    int32_t GetVariant() const override { return variant; }
    int32_t GetQuality() const override { return quality; }
    void SetQuality(int32_t newQuality) override {
        VObj::Verify(newQuality >= 1 && newQuality <= 100);
        quality = newQuality;
    }

private:
    int32_t variant;
    int32_t quality = 75;
};

}  // namespace

CImageFileFormat::CImageFileFormat(const CFormatRow& formatRow)
    : row(formatRow), extensions(VObj::SplitString(formatRow.extensions, u" ")) {}

bool CImageFileFormat::IsVariantSupported(int32_t variant) const {
    return std::ranges::count(row.variants, variant) != 0;
}

VObj::CPtr<IImageSaveParams> CImageFileFormat::CreateSaveParams(int32_t variant) {
    VObj::Verify(IsVariantSupported(variant));
    return VObj::Make<CImageSaveParams>(variant);
}

VObj::CPtr<IImageFileWriter> CImageFileFormat::OpenWriter(VObj::CUnicodeStringView path) {
    VObj::Verify(CanSave());
    return VObj::CreateObject<IImaging>(u"Image.Imaging")->OpenWriter(row.kind, path);
}

bool CPdfImageFileFormat::CanOpen() const {
    return VObj::IsRegisteredClassName(u"Image.PdfFileOpener");
}

bool CPdfImageFileFormat::CanSave() const {
    return VObj::IsRegisteredClassName(u"Image.PdfFileWriter");
}

VObj::CPtr<IImageSaveParams> CPdfImageFileFormat::CreateSaveParams(int32_t variant) {
    VObj::Verify(IsVariantSupported(variant));
    return VObj::Make<CImageSaveParams>(variant);
}

VObj::CPtr<IImageFileWriter> CPdfImageFileFormat::OpenWriter(VObj::CUnicodeStringView path) {
    return OpenWriter(path, {});
}

VObj::CPtr<IImageFileWriter> CPdfImageFileFormat::OpenWriter(VObj::CUnicodeStringView path,
                                                             const CPdfImageMetadata& metadata) {
    const auto writer = VObj::CreateObject<IPdfFileWriter>(u"Image.PdfFileWriter");
    writer->Open(path, metadata);
    return writer;
}

void CPdfImageFileFormat::SetCompatibilityFlags(uint32_t flags) {
    Kavari::NoteServiceCall(u"PdfImageFileFormat.SetCompatibilityFlags");
    compatibilityFlags = flags;
}

CFormatsRegistry::CFormatsRegistry() {
    for (const CFormatRow& row : Rows) {
        formats.push_back(VObj::Make<CImageFileFormat>(row));
    }
    formats.push_back(VObj::Make<CPdfImageFileFormat>());
}

VObj::CPtr<IImageFileFormat> CFormatsRegistry::FindFormat(EFileFormat kind) {
    const auto isWanted = [kind](const auto& format) { return format->GetKind() == kind; };
    const auto found = std::ranges::find_if(formats, isWanted);
    return found != formats.end() ? *found : nullptr;
}

}  // namespace Image
