#include "Document/Image/SourceImageFile.h"

#include "Document/Pdf/PasswordCallbacks.h"

#include <Image/IImageServices.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/IImagePreprocessOptions.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

constexpr int32_t Unknown = CBatchPageSourceImageInfo::UnknownFormat;
constexpr int32_t SvgFormat = 50;

/// By the file's format, for black and white, grey and colours. TIFF files have codes by their compression.
constexpr int32_t Formats[][3] = {
    {Unknown, Unknown, Unknown},
    {0, 1, 2},
    {3, 4, 5},
    {39, 40, 41},
    {36, 37, 38},
    {Unknown, 6, 7},
    {Unknown, 34, 35},
    {8, 9, 10},
    {33, 33, 33},
    {11, 12, 13},
    {Unknown, Unknown, Unknown},
    {42, 42, 42},
    {45, 46, 47},
    {43, 43, 43},
    {44, 44, 44},
    {51, 51, 51},
    {49, 49, 49},
    {52, 52, 52},
    {50, 50, 50},
};
constexpr int32_t TiffFormats[] = {Unknown, 14, 15, 16, 17, 19, 20, 18, 21, 26, 23, 24, 25, 22, 27, 32, 29,
                                   31,      28, 27, 32, 29, 30, 31, 28, 27, 32, 29, 31, 28, 27, 32, 31, 28};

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
        result.fileFormat = SvgFormat;
    } else if (file != nullptr) {
        result.fileFormat = DetectSourceImageFileFormat(file->GetFormat(), image);
    }
    return result;
}

int32_t DetectSourceImageFileFormat(Image::EFileFormat format, const Image::IImage& image) {
    const auto find = [](const auto& codes, auto place) {
        return static_cast<std::size_t>(place) < std::size(codes) ? &codes[static_cast<std::size_t>(place)] : nullptr;
    };
    if (format == Image::EFileFormat::Tiff) {
        const auto tiff = VObj::As<Image::ITiffImageInfo>(image.GetInfo());
        const int32_t* const code = tiff ? find(TiffFormats, tiff->GetCompression()) : nullptr;
        return code != nullptr ? *code : Unknown;
    }
    const auto* const codes = find(Formats, format);
    return codes != nullptr ? *find(*codes, image.GetColorType()) : Unknown;
}

}  // namespace Kavari
