#include "OcrExport/Files/PackedPicture.h"

#include <Image/IAlgorithm.h>

#include <VObj/Modules/ClassRegistry.h>

#include <cmath>

namespace OcrExport {

namespace {

using Image::CPix;
using Image::EColorType;

template <class Write>
CPackedPicture PackAs(const char* type, PIX* pix, const Write& write) {
    uint8_t* data = nullptr;
    std::size_t size = 0;
    if (write(&data, &size) != 0) {
        throw VObj::CMemoryException();
    }
    const std::unique_ptr<uint8_t, decltype(&std::free)> owned(data, &std::free);
    const Image::CPixels pixels = Image::GetPixels(pix);
    return {VObj::CBytes(data, data + size), type, pixels.size, pixels.type, std::max(pixGetXRes(pix), 0)};
}

/// Whether anybody would miss the colours. Paper and ink of grey scans have a tint here and there.
bool NeedsColors(const Image::IImage& image) {
    const Image::CPixView picture(image.GetPixels());
    constexpr int32_t tint = 40;
    constexpr float least = 0.0002F;
    constexpr int32_t step = 4;
    float judged = 0;
    float colored = 0;
    pixColorFraction(picture, 0, 256, tint, step, &judged, &colored);
    return judged * colored > least;
}

template <class Format>
CPackedPicture Pack(PIX* pix, VObj::CEnumSet<Format> allowed, const Export::CPictureParams& params) {
    if (allowed.Has(Format::Jpeg) && params.attributes.Has(Kavari::TExportPictureOptions::AllowLossQuality)) {
        return PackJpeg(pix, params.jpegQuality);
    }
    return PackPng(pix);
}

}  // namespace

CPackedPicture PackJpeg(PIX* pix, int32_t quality) {
    constexpr int32_t progressive = 1;
    return PackAs("jpeg", pix, [&](uint8_t** data, std::size_t* size) {
        return pixWriteMemJpeg(data, size, pix, std::clamp(quality, 1, 100), progressive);
    });
}

CPackedPicture PackPng(PIX* pix) {
    return PackAs("png", pix, [&](uint8_t** data, std::size_t* size) { return pixWriteMemPng(data, size, pix, 0); });
}

int32_t ChooseResolution(const Export::CResolution& wanted, int32_t own) {
    using enum Kavari::TResolutionType;
    if (wanted.value < 1 || wanted.type == Source) {
        return own;
    }
    switch (wanted.type) {
        case Exact:
            return wanted.value;
        case Proportional:
            return static_cast<int32_t>(std::max<int64_t>(int64_t{own} * wanted.value / 100, 1));
        default:
            return std::min(wanted.value, own);
    }
}

VObj::CPtr<Image::IImage> ChooseColors(const ImageDocument::IImageDocument& picture,
                                       Kavari::TPictureColourControlType colors) {
    using enum Kavari::TPictureColourControlType;
    const EColorType own = picture.GetColorType();
    switch (colors) {
        case ColorToGray:
            return picture.GetImage(std::min(own, EColorType::Gray));
        case ColorToBwBinary:
            return picture.GetImage(EColorType::BlackAndWhite);
        case ColorToBwDither:
            if (own != EColorType::BlackAndWhite) {
                const auto changed = VObj::CreateObject<Image::IImageTransformer>(u"Image.DitheringBinarizer")
                                         ->Transform(picture.GetImage(EColorType::Gray), nullptr);
                return changed.image != nullptr ? changed.image : picture.GetImage(EColorType::BlackAndWhite);
            }
            break;
        case Auto:
            if (own == EColorType::Color && !NeedsColors(*picture.GetImage())) {
                return picture.GetImage(EColorType::Gray);
            }
            break;
        default:
            break;
    }
    return picture.GetImage();
}

CPix CutPicture(const PIX* picture, const VObj::CRect& part, double scale) {
    const Image::CPixView source(picture);
    BOX box{part.left, part.top, part.right - part.left, part.bottom - part.top, 0};
    CPix cut = source.Own(pixClipRectangle(source, &box, nullptr));
    if (std::abs(scale - 1) < 0.01) {
        return cut;
    }
    const auto scaled = [&](int32_t length) { return std::max(static_cast<int32_t>(std::lround(length * scale)), 1); };
    return Checked(pixScaleToSize(cut.get(), scaled(box.w), scaled(box.h)));
}

CPackedPicture PackPicture(const PIX* picture, const VObj::CRect& part, double scale,
                           const Export::CPictureParams& params) {
    const VObj::CRect inside = ClipTo(picture, part);
    const CPix cut = CutPicture(picture, inside.IsEmpty() ? VObj::CRect{0, 0, 1, 1} : inside, scale);
    switch (Image::GetPixels(picture).type) {
        case EColorType::BlackAndWhite:
            return PackPng(cut.get());
        case EColorType::Gray:
            return Pack(cut.get(), params.grayFormats, params);
        default:
            return Pack(cut.get(), params.colorFormats, params);
    }
}

CPackedPicture PackPicture(const CPage& page, const VObj::CRect& part, const Export::CPictureParams& params) {
    const auto image = ChooseColors(*page.picture, params.processing.colors);
    const bool isBlackAndWhite = image->GetColorType() == EColorType::BlackAndWhite;  // would lose its small letters
    const double scale =
        isBlackAndWhite ? 1
                        : ChooseResolution(params.resolution, page.resolution) / static_cast<double>(page.resolution);
    return PackPicture(Image::CPixView(image->GetPixels()), part, scale, params);
}

}  // namespace OcrExport
