#include "Document/Image/SourceImageFile.h"

#include "Document/Pdf/PasswordCallbacks.h"

#include <Image/IImageServices.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/IImagePreprocessOptions.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

using Format = TSourceFileFormat;

/// By the file's format, for black and white, grey and colours. TIFF files go by their compression.
constexpr Format Formats[][3] = {
    {Format::Unknown, Format::Unknown, Format::Unknown},
    {Format::BmpBlackAndWhite, Format::BmpGray, Format::BmpColor},
    {Format::DcxBlackAndWhite, Format::DcxGray, Format::DcxColor},
    {Format::DjVuBlackAndWhite, Format::DjVuGray, Format::DjVuColor},
    {Format::GifBlackAndWhite, Format::GifGray, Format::GifColor},
    {Format::Unknown, Format::JpegGray, Format::JpegColor},
    {Format::Unknown, Format::Jpeg2000Gray, Format::Jpeg2000Color},
    {Format::PcxBlackAndWhite, Format::PcxGray, Format::PcxColor},
    {Format::Pdf, Format::Pdf, Format::Pdf},
    {Format::PngBlackAndWhite, Format::PngGray, Format::PngColor},
    {Format::Unknown, Format::Unknown, Format::Unknown},
    {Format::Jbig2, Format::Jbig2, Format::Jbig2},
    {Format::WdpBlackAndWhite, Format::WdpGray, Format::WdpColor},
    {Format::Xps, Format::Xps, Format::Xps},
    {Format::WebP, Format::WebP, Format::WebP},
    {Format::Pnm, Format::Pnm, Format::Pnm},
    {Format{49}, Format{49}, Format{49}},
    {Format{52}, Format{52}, Format{52}},
    {Format::Svg, Format::Svg, Format::Svg},
};
constexpr Format TiffFormats[] = {
    Format::Unknown,
    Format::TiffBlackAndWhite,
    Format::TiffBlackAndWhiteHuffman,
    Format::TiffBlackAndWhiteCcitt3,
    Format::TiffBlackAndWhiteCcitt4,
    Format::TiffBlackAndWhiteLzw,
    Format::TiffBlackAndWhiteZip,
    Format::TiffBlackAndWhitePackBits,
    Format::TiffGray,
    Format::TiffGrayLzw,
    Format::TiffGrayJpeg,
    Format::TiffGrayLossless,
    Format::TiffGrayZip,
    Format::TiffGrayPackBits,
    Format::TiffColor,
    Format::TiffColorLzw,
    Format::TiffColorJpeg,
    Format::TiffColorZip,
    Format::TiffColorPackBits,
    Format::TiffColor,
    Format::TiffColorLzw,
    Format::TiffColorJpeg,
    Format::TiffColorLossless,
    Format::TiffColorZip,
    Format::TiffColorPackBits,
    Format::TiffColor,
    Format::TiffColorLzw,
    Format::TiffColorJpeg,
    Format::TiffColorZip,
    Format::TiffColorPackBits,
    Format::TiffColor,
    Format::TiffColorLzw,
    Format::TiffColorZip,
    Format::TiffColorPackBits,
};

}  // namespace

VObj::CPtr<Image::IImageFile> OpenSourceImageFile(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password,
                                                  const IDocumentOptions& options) {
    const auto services = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
    VObj::CPtr<Image::IImageFile> file = services->Open(path, VObj::Make<COpenPDFPasswordCallback>(password));
    const IImagePreprocessOptions& preprocessing = *options.GetPreprocessOptions();
    if (const auto tiff = VObj::As<Image::ITiffImageFile>(file)) {
        tiff->SetToleratedLines(preprocessing.GetTiffMaxBrokenLastLines());
    }
    if (const auto pdf = VObj::As<Image::IPdfImageFile>(file)) {
        pdf->SetWithoutAnnotations(
            preprocessing.GetAttributes().Has(TImagePreprocessOptions::RasterizePdfWithoutAnnotations));
    }
    return file;
}

CBatchPageSourceImageInfo MakeSourceImageInfo(const Image::IImage& image, const Image::IImageFile* file,
                                              TPageCreationKind creationKind) {
    const VObj::CPtr<Image::IImageInfo> info = image.GetInfo();
    CBatchPageSourceImageInfo result;
    result.size = info->GetSize();
    result.resolution = {info->GetHorizontalResolution(), info->GetVerticalResolution()};
    if (creationKind == TPageCreationKind::ConvertedSvg) {
        result.fileFormat = TSourceFileFormat::Svg;
    } else if (file != nullptr) {
        result.fileFormat = DetectSourceImageFileFormat(file->GetFormat(), image);
    }
    return result;
}

TSourceFileFormat DetectSourceImageFileFormat(Image::EFileFormat format, const Image::IImage& image) {
    const auto find = [](const auto& codes, auto place) {
        return static_cast<std::size_t>(place) < std::size(codes) ? &codes[static_cast<std::size_t>(place)] : nullptr;
    };
    if (format == Image::EFileFormat::Tiff) {
        const auto tiff = VObj::As<Image::ITiffImageInfo>(image.GetInfo());
        const Format* const code = tiff ? find(TiffFormats, tiff->GetCompression()) : nullptr;
        return code != nullptr ? *code : Format::Unknown;
    }
    const auto* const codes = find(Formats, format);
    return codes != nullptr ? *find(*codes, image.GetColorType()) : Format::Unknown;
}

}  // namespace Kavari
