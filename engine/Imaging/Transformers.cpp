#include "Imaging/Transformers.h"

#include "Imaging/ColorMarks.h"
#include "Imaging/Geometry.h"
#include "Imaging/Image.h"
#include "Imaging/Light.h"
#include "Imaging/Noise.h"
#include "Imaging/PageSigns.h"
#include "Imaging/Painting.h"
#include "Imaging/Tones.h"

#include <Image/ColorParams.h>

#include <algorithm>

namespace Image {

namespace {

template <class Record>
Record GetValues(const VObj::IObject* parameters) {
    if (parameters == nullptr) {
        return {};
    }
    const auto* const known = dynamic_cast<const VObj::TParams<Record>*>(parameters);
    VObj::Verify(known != nullptr);
    return known->values;
}

CChangedImage WithoutMoving(const VObj::CPtr<IImage>& source, VObj::CPtr<IImage> changed) {
    return {std::move(changed), MakeConverter(source->GetSize(), Identity)};
}

/// Null pixels: nothing was to be changed.
CChangedImage TakeRetouched(const VObj::CPtr<IImage>& source, CPix pix) {
    return WithoutMoving(source, pix ? MakeImage(std::move(pix), *source) : source);
}

}  // namespace

CChangedImage ConvertToGray(const VObj::CPtr<IImage>& image, const VObj::IObject*) {
    return WithoutMoving(image, image->ConvertTo(EColorType::Gray));
}

CChangedImage ConvertToColor(const VObj::CPtr<IImage>& image, const VObj::IObject*) {
    return WithoutMoving(image, image->ConvertTo(EColorType::Color));
}

CChangedImage ConvertToBlackAndWhite(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters) {
    const auto threshold = GetValues<CColorityConversionParams>(parameters).threshold;
    if (!threshold || image->GetColorType() == EColorType::BlackAndWhite) {
        return WithoutMoving(image, image->ConvertTo(EColorType::BlackAndWhite));
    }
    const auto gray = image->ConvertTo(EColorType::Gray);
    return WithoutMoving(image, MakeImage(Binarize(GetPix(*gray).get(), *threshold), *image));
}

CChangedImage ConvertToBlackAndWhiteFast(const VObj::CPtr<IImage>& image, const VObj::IObject*) {
    if (image->GetColorType() == EColorType::BlackAndWhite) {
        return WithoutMoving(image, image);
    }
    return WithoutMoving(image, MakeImage(BinarizeFast(GetPix(*image->ConvertTo(EColorType::Gray)).get()), *image));
}

CChangedImage ConvertByDithering(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters) {
    const EDithering method = GetValues<CDitheringParams>(parameters).method;
    if (image->GetColorType() == EColorType::BlackAndWhite) {
        return {};
    }
    return WithoutMoving(image, MakeImage(Dither(GetPix(*image->ConvertTo(EColorType::Gray)).get(), method), *image));
}

CChangedImage CutRect(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters) {
    const VObj::CRect rect = GetValues<CCutRectParams>(parameters).rect;
    const VObj::CSize size = image->GetSize();
    if (rect == VObj::CRect{0, 0, size.width, size.height}) {
        return WithoutMoving(image, image);
    }
    CMoved cut = Cut(GetPix(*image).get(), rect, Kavari::WhiteColor);
    const auto converter = MakeConverter(size, cut.fromSource);
    return {MakeImage(std::move(cut.pix), *image), converter};
}

CChangedImage StretchImage(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters) {
    const auto params = GetValues<CStretchParams>(parameters);
    VObj::Verify(params.size.width > 0 && params.size.height > 0);
    if (params.size == image->GetSize()) {
        return WithoutMoving(image, image);
    }
    CMoved stretched = Stretch(GetPix(*image).get(), params.size);
    const auto old = image->GetInfo();
    const auto info = MakeInfo(
        params.size, params.horizontalResolution > 0 ? params.horizontalResolution : old->GetHorizontalResolution(),
        params.verticalResolution > 0 ? params.verticalResolution : old->GetVerticalResolution(),
        old->GetAllMetadata());
    return {VObj::Make<CImage>(info, std::move(stretched.pix)), MakeConverter(image->GetSize(), stretched.fromSource)};
}

CChangedImage PaintImage(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters) {
    const auto params = GetValues<CPaintingParams>(parameters);
    CPix painted = Copy(GetPix(*image).get());
    if (params.regions) {
        for (const CRegionFill& fill : params.regions->values.fills) {
            Paint(painted.get(), fill);
        }
    }
    return WithoutMoving(image, MakeImage(std::move(painted), *image));
}

CChangedImage AverageImage(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters) {
    return TakeRetouched(image, Average(GetPix(*image).get(), GetValues<CAveragingParams>(parameters)));
}

CChangedImage EqualizeImage(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters) {
    const bool isWhite = GetValues<CBrightnessEqualizationParams>(parameters).hasWhiteBackground;
    return TakeRetouched(image, EqualizeBrightness(GetPix(*image).get(), isWhite));
}

CChangedImage FilterImageColor(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters) {
    return TakeRetouched(image, FilterColor(GetPix(*image).get(), GetValues<CColorFiltrationParams>(parameters)));
}

CChangedImage DenoiseImage(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters) {
    return TakeRetouched(image, RemoveNoise(GetPix(*image).get(), GetValues<CDenoiseParams>(parameters)));
}

CChangedImage EnhanceImage(const VObj::CPtr<IImage>& image, const VObj::IObject*) {
    return TakeRetouched(image, EnhanceLocalContrast(GetPix(*image).get()));
}

CChangedImage SmoothImageTexture(const VObj::CPtr<IImage>& image, const VObj::IObject*) {
    return TakeRetouched(image, SmoothTexture(GetPix(*image).get()));
}

CChangedImage CImageTransformationServices::Fit(const VObj::CPtr<IImage>& image, VObj::CSize limit) {
    const VObj::CSize size = image->GetSize();
    if (size.width <= limit.width && size.height <= limit.height) {
        return WithoutMoving(image, image);
    }
    const VObj::CSize fitted = FitSize(size, limit);
    const auto own = VObj::As<CImage>(image);
    CPix small = own ? own->GetThumbnail() : nullptr;
    if (small != nullptr &&
        (GetSize(small.get()).width < fitted.width || GetSize(small.get()).height < fitted.height)) {
        small = nullptr;
    }
    small = Shrink(small ? small.get() : GetPix(*image).get(), fitted);
    const double scaleX = double(fitted.width) / size.width;
    const double scaleY = double(fitted.height) / size.height;
    const auto resolution = [](int32_t old, double scale) { return std::max(static_cast<int32_t>(old * scale), 1); };
    const auto info = MakeInfo(fitted, resolution(image->GetInfo()->GetHorizontalResolution(), scaleX),
                               resolution(image->GetInfo()->GetVerticalResolution(), scaleY));
    return {VObj::Make<CImage>(info, std::move(small)), MakeConverter(size, {scaleX, 0, 0, 0, scaleY, 0, 0, 0, 1})};
}

EColorType CImageTransformationServices::GetNeededColorType(const IImage& image, const IRegion* region) {
    const CSharedPix pix = GetPix(image);
    if (region == nullptr) {
        return GetNeededType(pix.get());
    }
    const VObj::CSize size = GetSize(pix.get());
    EColorType needed = EColorType::BlackAndWhite;
    for (const VObj::CRect& rect : region->GetRects()) {
        const VObj::CRect inside = Clip(rect, size);
        if (!inside.IsEmpty()) {
            needed = std::max(needed, GetNeededType(Cut(pix.get(), inside, Kavari::WhiteColor).pix.get()));
        }
    }
    return needed;
}

EColorType CImageTransformationServices::GetColorGrade(const IImage& image, const IImage&) {
    return GetGrade(GetPix(image).get());
}

VObj::CPtr<IImage> CImageTransformationServices::Transfer(const VObj::CPtr<IImage>& image, const IImage& mask) {
    VObj::Verify(mask.GetColorType() == EColorType::BlackAndWhite && mask.GetSize() == image->GetSize());
    CPix changed = Copy(GetPix(*image).get());
    InvertMasked(changed.get(), GetPix(mask).get());
    return MakeImage(std::move(changed), *image);
}

VObj::CPtr<IImage> CImageTransformationServices::RemoveGarbage(const VObj::CPtr<IImage>& image,
                                                               const IImage& blackAndWhite,
                                                               const CGarbageRemovalParams& params) {
    VObj::Verify(blackAndWhite.GetColorType() == EColorType::BlackAndWhite &&
                 blackAndWhite.GetSize() == image->GetSize());
    const CSharedPix ink = GetPix(blackAndWhite);
    const CPixView view(ink.get());
    const int32_t usual = std::max(image->GetInfo()->GetHorizontalResolution() / 100, 1);
    const int32_t size = params.garbageSize < 1 ? usual : params.garbageSize;
    const CPix rest = view.Own(pixSelectBySize(view, size, size, 8, L_SELECT_IF_EITHER, L_SELECT_IF_GT, nullptr));
    CPix specks = Checked(pixXor(nullptr, rest.get(), view));
    if (params.region) {
        pixAnd(specks.get(), specks.get(), MakeMask(*params.region, image->GetSize()).get());
    }
    if (!HasInk(specks.get())) {
        return nullptr;
    }
    CPix clean = Copy(GetPix(*image).get());
    if (image->GetColorType() == EColorType::BlackAndWhite) {
        pixSubtract(clean.get(), clean.get(), specks.get());
    } else {  // with their soft edges
        constexpr int32_t edges = 3;
        const CPix wider = Checked(pixDilateBrick(nullptr, specks.get(), edges, edges));
        pixSetMasked(clean.get(), wider.get(), ToPixel(GetGroundColor(clean.get()), GetType(clean.get())));
    }
    return MakeImage(std::move(clean), *image);
}

CColorLayers CImageTransformationServices::SplitColorLayers(const VObj::CPtr<IImage>& image,
                                                            const VObj::IObject& parameters) {
    const auto params = GetValues<CColorityLayersSplittingParams>(&parameters);
    if (!params.isEnabled || image->GetColorType() != EColorType::Color) {
        return {image, nullptr, image};
    }
    CColorMarks taken = TakeColorMarks(GetPix(*image).get(), params);
    if (taken.rest == nullptr) {
        return {image, nullptr, image};
    }
    return {image, MakeImage(std::move(taken.marks), *image), MakeImage(std::move(taken.rest), *image)};
}

VObj::COptional<CQuad> CCrop::FindSheet(const IImage& image) {
    if (image.GetColorType() == EColorType::BlackAndWhite) {
        return std::nullopt;
    }
    return Image::FindSheet(GetPix(*image.ConvertTo(EColorType::Gray)).get());
}

VObj::CArray<VObj::CRect> CCrop::FindShadows(const IImage& image) {
    return FindShadowStrips(GetPix(image).get());
}

VObj::CArray<VObj::CRect> CBlackSquaresFinder::FindSquares(const IImage& blackAndWhite) {
    VObj::Verify(blackAndWhite.GetColorType() == EColorType::BlackAndWhite);
    return FindBlackSquares(GetPix(blackAndWhite).get(), blackAndWhite.GetInfo()->GetHorizontalResolution());
}

}  // namespace Image
