#pragma once

#include <Image/IAlgorithm.h>
#include <Image/ICrop.h>
#include <Image/IImageTransformationServices.h>

namespace Image {

/// A transformer is a function with a class around it, which makes it known by name.
using TransformFunction = CChangedImage (*)(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);

CChangedImage ConvertToGray(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);
CChangedImage ConvertToColor(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);
/// "Image.ColorityConversionParams"
CChangedImage ConvertToBlackAndWhite(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);
CChangedImage ConvertToBlackAndWhiteFast(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);
/// "Image.DitheringBinarizationParams"
CChangedImage ConvertByDithering(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);
/// "Image.CutRectParams"
CChangedImage CutRect(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);
/// "Image.StretchParams"
CChangedImage StretchImage(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);
/// "Image.PaintingParams"
CChangedImage PaintImage(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);
/// "Image.AveragingParams"
CChangedImage AverageImage(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);
/// "Image.BrightnessEqualizationParams"
CChangedImage EqualizeImage(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);
/// "Image.ColorFiltrationParams"
CChangedImage FilterImageColor(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);
/// "Image.DenoiseParams"
CChangedImage DenoiseImage(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);
CChangedImage EnhanceImage(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);
CChangedImage SmoothImageTexture(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters);

template <TransformFunction Function>
class TTransformer final : public IImageTransformer {
public:
    CChangedImage Transform(const VObj::CPtr<IImage>& image, const VObj::IObject* parameters) override {
        return Function(image, parameters);
    }
};

class CImageTransformationServices final : public IImageTransformationServices {
public:
    CChangedImage Fit(const VObj::CPtr<IImage>& image, VObj::CSize size) override;
    EColorType GetNeededColorType(const IImage& image, const IRegion* region) override;
    EColorType GetColorGrade(const IImage& image, const IImage& blackAndWhite) override;
    VObj::CPtr<IImage> Transfer(const VObj::CPtr<IImage>& image, const IImage& mask) override;
    VObj::CPtr<IImage> RemoveGarbage(const VObj::CPtr<IImage>& image, const IImage& blackAndWhite,
                                     const CGarbageRemovalParams& params) override;
    CColorLayers SplitColorLayers(const VObj::CPtr<IImage>& image, const VObj::IObject& parameters) override;
};

class CCrop final : public ICrop {
public:
    VObj::COptional<CQuad> FindSheet(const IImage& image) override;
    VObj::CArray<VObj::CRect> FindShadows(const IImage& image) override;
};

class CBlackSquaresFinder final : public IBlackSquaresFinder {
public:
    VObj::CArray<VObj::CRect> FindSquares(const IImage& blackAndWhite) override;
};

}  // namespace Image
