/*
 * Tells which image formats can be opened and saved, and how to save in them. Two fixed tables
 * name the candidates; the constructor keeps those that the engine's registry supports, in table
 * order, and the lists do not change afterwards. The indexes that callers pass are positions in
 * these lists, not in the tables. Methods that take a save format find its row for the file kind,
 * variant and color type, then ask the registry for the engine's objects.
 */
#include "Library/ImageFormatsInfo.h"

#include "Foundation/Messages.h"

#include <Image/IImageServices.h>
#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IJpegExportOptions.h>

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Kavari {

using Image::EColorType;
using Image::EFileFormat;
using VObj::Verify;

namespace {

/// In the order in which users see them.
struct COpenFormat {
    // The key by which GetOpenFormatInfo finds the row again, so a kind may have one row only.
    EFileFormat kind;
    const VObj::CMessage* description;
};
// The constructor copies this order into the list, so moving a row changes the indexes that
// callers see.
constexpr COpenFormat OpenFormats[] = {
    {EFileFormat::Bmp, &MSG_KV_IMG_BMP_OPEN_DESCRIPTION},
    {EFileFormat::Dcx, &MSG_KV_IMG_DCX_OPEN_DESCRIPTION},
    {EFileFormat::DjVu, &MSG_KV_IMG_DJVU_OPEN_DESCRIPTION},
    {EFileFormat::Gif, &MSG_KV_IMG_GIF_OPEN_DESCRIPTION},
    {EFileFormat::Jbig2, &MSG_KV_IMG_JBIG2_OPEN_DESCRIPTION},
    {EFileFormat::Jpeg2000, &MSG_KV_IMG_JPEG2K_OPEN_DESCRIPTION},
    {EFileFormat::Jpeg, &MSG_KV_IMG_JPEG_OPEN_DESCRIPTION},
    {EFileFormat::Pcx, &MSG_KV_IMG_PCX_OPEN_DESCRIPTION},
    {EFileFormat::Pdf, &MSG_KV_IMG_PDF_OPEN_DESCRIPTION},
    {EFileFormat::Png, &MSG_KV_IMG_PNG_OPEN_DESCRIPTION},
    {EFileFormat::Tiff, &MSG_KV_IMG_TIFF_OPEN_DESCRIPTION},
    {EFileFormat::Xps, &MSG_KV_IMG_XPS_OPEN_DESCRIPTION},
    {EFileFormat::Wdp, &MSG_KV_IMG_WDP_OPEN_DESCRIPTION},
};

using Save = TImageSaveFormat;
// One way of saving. A file kind can have several rows, which differ in color type or compression.
struct CSaveFormat {
    // The key of the row: FindFormat returns the first match, so a second row with the same value
    // would never be found.
    TImageSaveFormat format;
    // Leads to the registry's format object, from which extensions and save parameters come.
    EFileFormat kind;
    /// What the engine calls it.
    int32_t variant;
    // What ConvertImageFor turns an image into before saving; the value in the PDF row is not used
    // for that.
    EColorType colorType;
    const VObj::CMessage* description;
};
// Variant numbers count within one file kind only: 1 stands in the rows of BMP, DCX and others.
// They need not differ within a kind either: GifGray and GifColor both have 8, and only the color
// type separates them. JBIG2 has -1, which means no variant.
constexpr CSaveFormat SaveFormats[] = {
    {Save::BmpBlackAndWhite, EFileFormat::Bmp, 1, EColorType::BlackAndWhite,
     &MSG_KV_IMG_BMP_BW_UNCOMPRESSED_SAVE_DESCRIPTION},
    {Save::BmpGray, EFileFormat::Bmp, 3, EColorType::Gray, &MSG_KV_IMG_BMP_GRAY_UNCOMPRESSED_SAVE_DESCRIPTION},
    {Save::BmpColor, EFileFormat::Bmp, 6, EColorType::Color, &MSG_KV_IMG_BMP_COLOR_UNCOMPRESSED_SAVE_DESCRIPTION},
    {Save::DcxBlackAndWhite, EFileFormat::Dcx, 1, EColorType::BlackAndWhite,
     &MSG_KV_IMG_DCX_BW_PACKBITS_SAVE_DESCRIPTION},
    {Save::DcxGray, EFileFormat::Dcx, 4, EColorType::Gray, &MSG_KV_IMG_DCX_GRAY_PACKBITS_SAVE_DESCRIPTION},
    {Save::DcxColor, EFileFormat::Dcx, 5, EColorType::Color, &MSG_KV_IMG_DCX_COLOR_PACKBITS_SAVE_DESCRIPTION},
    {Save::DjVuBlackAndWhite, EFileFormat::DjVu, 1, EColorType::BlackAndWhite, &MSG_KV_IMG_DJVU_BW_SAVE_DESCRIPTION},
    {Save::DjVuGray, EFileFormat::DjVu, 2, EColorType::Gray, &MSG_KV_IMG_DJVU_GRAY_SAVE_DESCRIPTION},
    {Save::DjVuColor, EFileFormat::DjVu, 3, EColorType::Color, &MSG_KV_IMG_DJVU_COLOR_SAVE_DESCRIPTION},
    {Save::GifBlackAndWhite, EFileFormat::Gif, 1, EColorType::BlackAndWhite, &MSG_KV_IMG_GIF_BW_LZW_SAVE_DESCRIPTION},
    {Save::GifGray, EFileFormat::Gif, 8, EColorType::Gray, &MSG_KV_IMG_GIF_GRAY_LZW_SAVE_DESCRIPTION},
    {Save::GifColor, EFileFormat::Gif, 8, EColorType::Color, &MSG_KV_IMG_GIF_COLOR_LZW_SAVE_DESCRIPTION},
    {Save::Jbig2, EFileFormat::Jbig2, -1, EColorType::BlackAndWhite, &MSG_KV_IMG_JBIG2_SAVE_DESCRIPTION},
    {Save::Jpeg2000Gray, EFileFormat::Jpeg2000, 1, EColorType::Gray, &MSG_KV_IMG_JPEG2K_GRAY_SAVE_DESCRIPTION},
    {Save::Jpeg2000Color, EFileFormat::Jpeg2000, 2, EColorType::Color, &MSG_KV_IMG_JPEG2K_COLOR_SAVE_DESCRIPTION},
    {Save::JpegGray, EFileFormat::Jpeg, 1, EColorType::Gray, &MSG_KV_IMG_JPEG_GRAY_JFIF_SAVE_DESCRIPTION},
    {Save::JpegColor, EFileFormat::Jpeg, 2, EColorType::Color, &MSG_KV_IMG_JPEG_COLOR_JFIF_SAVE_DESCRIPTION},
    {Save::PcxBlackAndWhite, EFileFormat::Pcx, 1, EColorType::BlackAndWhite,
     &MSG_KV_IMG_PCX_BW_PACKBITS_SAVE_DESCRIPTION},
    {Save::PcxGray, EFileFormat::Pcx, 4, EColorType::Gray, &MSG_KV_IMG_PCX_GRAY_PACKBITS_SAVE_DESCRIPTION},
    {Save::PcxColor, EFileFormat::Pcx, 5, EColorType::Color, &MSG_KV_IMG_PCX_COLOR_PACKBITS_SAVE_DESCRIPTION},
    {Save::Pdf, EFileFormat::Pdf, 1, EColorType::Color, &MSG_KV_IMG_PDF_FORMAT},
    {Save::PngBlackAndWhite, EFileFormat::Png, 5, EColorType::BlackAndWhite, &MSG_KV_IMG_PNG_BW_PNG_SAVE_DESCRIPTION},
    {Save::PngGray, EFileFormat::Png, 8, EColorType::Gray, &MSG_KV_IMG_PNG_GRAY_PNG_SAVE_DESCRIPTION},
    {Save::PngColor, EFileFormat::Png, 12, EColorType::Color, &MSG_KV_IMG_PNG_COLOR_PNG_SAVE_DESCRIPTION},
    {Save::TiffBlackAndWhite, EFileFormat::Tiff, 1, EColorType::BlackAndWhite,
     &MSG_KV_IMG_TIFF_BW_UNPACKED_SAVE_DESCRIPTION},
    {Save::TiffBlackAndWhitePackBits, EFileFormat::Tiff, 7, EColorType::BlackAndWhite,
     &MSG_KV_IMG_TIFF_BW_PACKBITS_SAVE_DESCRIPTION},
    {Save::TiffBlackAndWhiteZip, EFileFormat::Tiff, 6, EColorType::BlackAndWhite,
     &MSG_KV_IMG_TIFF_BW_ZIP_SAVE_DESCRIPTION},
    {Save::TiffBlackAndWhiteLzw, EFileFormat::Tiff, 5, EColorType::BlackAndWhite,
     &MSG_KV_IMG_TIFF_BW_LZW_SAVE_DESCRIPTION},
    {Save::TiffBlackAndWhiteCcitt3, EFileFormat::Tiff, 3, EColorType::BlackAndWhite,
     &MSG_KV_IMG_TIFF_BW_CCITT3_SAVE_DESCRIPTION},
    {Save::TiffBlackAndWhiteCcitt4, EFileFormat::Tiff, 4, EColorType::BlackAndWhite,
     &MSG_KV_IMG_TIFF_BW_CCITT4_SAVE_DESCRIPTION},
    {Save::TiffGray, EFileFormat::Tiff, 8, EColorType::Gray, &MSG_KV_IMG_TIFF_GRAY_UNPACKED_SAVE_DESCRIPTION},
    {Save::TiffGrayPackBits, EFileFormat::Tiff, 13, EColorType::Gray, &MSG_KV_IMG_TIFF_GRAY_PACKBITS_SAVE_DESCRIPTION},
    {Save::TiffGrayJpeg, EFileFormat::Tiff, 10, EColorType::Gray, &MSG_KV_IMG_TIFF_GRAY_JPEG_SAVE_DESCRIPTION},
    {Save::TiffGrayZip, EFileFormat::Tiff, 12, EColorType::Gray, &MSG_KV_IMG_TIFF_GRAY_ZIP_SAVE_DESCRIPTION},
    {Save::TiffGrayLzw, EFileFormat::Tiff, 9, EColorType::Gray, &MSG_KV_IMG_TIFF_GRAY_LZW_SAVE_DESCRIPTION},
    {Save::TiffGrayLossless, EFileFormat::Tiff, 11, EColorType::Gray,
     &MSG_KV_IMG_TIFF_GRAY_ZANTORLOSSLESS_SAVE_DESCRIPTION},
    {Save::TiffColor, EFileFormat::Tiff, 14, EColorType::Color, &MSG_KV_IMG_TIFF_COLOR_UNPACKED_SAVE_DESCRIPTION},
    {Save::TiffColorPackBits, EFileFormat::Tiff, 18, EColorType::Color,
     &MSG_KV_IMG_TIFF_COLOR_PACKBITS_SAVE_DESCRIPTION},
    {Save::TiffColorJpeg, EFileFormat::Tiff, 16, EColorType::Color, &MSG_KV_IMG_TIFF_COLOR_JPEG_SAVE_DESCRIPTION},
    {Save::TiffColorZip, EFileFormat::Tiff, 17, EColorType::Color, &MSG_KV_IMG_TIFF_COLOR_ZIP_SAVE_DESCRIPTION},
    {Save::TiffColorLzw, EFileFormat::Tiff, 15, EColorType::Color, &MSG_KV_IMG_TIFF_COLOR_LZW_SAVE_DESCRIPTION},
    {Save::TiffColorLossless, EFileFormat::Tiff, 22, EColorType::Color,
     &MSG_KV_IMG_TIFF_COLOR_ZANTORLOSSLESS_SAVE_DESCRIPTION},
};

// Searches the whole table, whether or not the engine supports the format. Returns null for a
// value without a row, such as OtherPdf.
const CSaveFormat* FindFormat(TImageSaveFormat wanted) {
    const auto* const format = std::ranges::find(SaveFormats, wanted, &CSaveFormat::format);
    return format != std::end(SaveFormats) ? format : nullptr;
}

// OtherPdf is tested by itself because it has no row from which its kind could be read.
bool IsPdf(TImageSaveFormat saveFormat) {
    const CSaveFormat* const format = FindFormat(saveFormat);
    return saveFormat == TImageSaveFormat::OtherPdf || (format != nullptr && format->kind == EFileFormat::Pdf);
}

// Checks an index that comes from a caller. The test for negative numbers goes first, since the
// cast would turn -1 into a huge unsigned value.
template <class T>
const T& At(const VObj::CArray<T>& list, int32_t index) {
    Verify(index >= 0 && static_cast<std::size_t>(index) < list.size());
    return list[static_cast<std::size_t>(index)];
}

}  // namespace

// Fills both lists once. The registry is fetched in the initializer, as both loops ask it about
// each row.
CImageFormatsInfo::CImageFormatsInfo()
    : registry(VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices")->GetFormats()) {
    for (const COpenFormat& format : OpenFormats) {
        // The registry may have no object for a kind, so the result is tested before use.
        const auto found = registry->FindFormat(format.kind);
        if (found && found->CanOpen()) {
            openFormats.push_back(format.kind);
        }
    }
    for (const CSaveFormat& format : SaveFormats) {
        const auto found = registry->FindFormat(format.kind);
        constexpr int32_t noVariant = -1;
        // A row needs a format that can save and, if it names a variant, support for that variant.
        // So single TIFF rows can drop out while others stay, whereas for JBIG2 the ability to
        // save is enough.
        if (found && found->CanSave() && (format.variant == noVariant || found->IsVariantSupported(format.variant))) {
            saveFormats.push_back(format.format);
        }
    }
}

EFileFormat CImageFormatsInfo::GetOpenFormat(int32_t index) const {
    return At(openFormats, index);
}

// Needs no null checks after GetOpenFormat: a kind in the list came from the table, and the
// constructor found it in the registry.
CImageFormatInfo CImageFormatsInfo::GetOpenFormatInfo(int32_t index) const {
    const EFileFormat kind = GetOpenFormat(index);
    return {std::ranges::find(OpenFormats, kind, &COpenFormat::kind)->description->UnicodeStr(),
            registry->FindFormat(kind)->GetExtensions()};
}

// Asks the filtered list, so a kind from the table that the engine cannot open gives false.
bool CImageFormatsInfo::IsOpenFormat(EFileFormat kind) const {
    return std::ranges::find(openFormats, kind) != openFormats.end();
}

TImageSaveFormat CImageFormatsInfo::GetSaveFormat(int32_t index) const {
    return At(saveFormats, index);
}

// The dereference relies on saveFormats holding only values taken from the table.
CImageFormatInfo CImageFormatsInfo::GetSaveFormatInfo(int32_t index) const {
    const CSaveFormat& format = *FindFormat(GetSaveFormat(index));
    return {format.description->UnicodeStr(), registry->FindFormat(format.kind)->GetExtensions()};
}

// The reverse of GetSaveFormat, with -1 for a format that is not on offer. GetSaveFormatFor uses
// it as the test for support.
int32_t CImageFormatsInfo::FindSaveFormat(TImageSaveFormat saveFormat) const {
    const auto found = std::ranges::find(saveFormats, saveFormat);
    return found != saveFormats.end() ? static_cast<int32_t>(found - saveFormats.begin()) : -1;
}

// A format without a descriptor counts as one that cannot hold several pages.
bool CImageFormatsInfo::CanSaveSeveralPages(TImageSaveFormat saveFormat) const {
    const auto format = GetFormatDescriptor(saveFormat);
    return format && format->CanSaveSeveralPages();
}

// Does not look at saveFormats, so a descriptor can come back for a format whose variant the
// engine does not support. Null means no row in the table or no such kind in the registry.
VObj::CPtr<Image::IImageFileFormat> CImageFormatsInfo::GetFormatDescriptor(TImageSaveFormat saveFormat) const {
    const CSaveFormat* const format = FindFormat(saveFormat);
    return format != nullptr ? registry->FindFormat(format->kind) : nullptr;
}

// Makes the parameters for one save. Null means that the format is not on offer or is JBIG2, so
// callers must be ready for null even with a format from the list.
VObj::CPtr<Image::IImageSaveParams> CImageFormatsInfo::GetSaveFormatFor(TImageSaveFormat saveFormat,
                                                                        const IExportOptions* options) const {
    // Past this test, both the row and the registry's format are known to exist, which the lines
    // below rely on.
    if (FindSaveFormat(saveFormat) < 0) {
        return nullptr;
    }
    const CSaveFormat& format = *FindFormat(saveFormat);
    // Its row has no variant number that could be passed to CreateSaveParams.
    if (format.kind == EFileFormat::Jbig2) {
        return nullptr;
    }
    VObj::CPtr<Image::IImageSaveParams> params = registry->FindFormat(format.kind)->CreateSaveParams(format.variant);
    // Goes by the file kind, not the compression, so TiffColorJpeg does not get this quality. The
    // option is forced into 1 to 100: 0 becomes 1 and 150 becomes 100. Without options the
    // parameters keep the quality they were made with.
    if (format.kind == EFileFormat::Jpeg && options != nullptr) {
        params->SetQuality(std::clamp(options->GetJpegOptions()->GetJpegQuality(), 1, 100));
    } else if (format.kind == EFileFormat::Jpeg2000) {
        // Fixed, whatever the options say; they are not consulted for JPEG 2000.
        params->SetQuality(75);
    }
    return params;
}

// For PDF the image keeps its own color type. That case must be split off here, because
// GetSaveFormatColorType refuses PDF formats.
VObj::CPtr<Image::IImage> CImageFormatsInfo::ConvertImageFor(TImageSaveFormat saveFormat,
                                                             const Image::IImage& image) const {
    return image.ConvertTo(IsPdf(saveFormat) ? image.GetColorType() : GetSaveFormatColorType(saveFormat));
}

EColorType CImageFormatsInfo::GetSaveFormatColorType(TImageSaveFormat saveFormat) const {
    const CSaveFormat* const format = FindFormat(saveFormat);
    // Refuses values without a row and both PDF formats, for which no single color type applies.
    Verify(format != nullptr && !IsPdf(saveFormat));
    return format->colorType;
}

}  // namespace Kavari
