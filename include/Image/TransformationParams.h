#pragma once

#include <Image/ICoordinatesConverter.h>
#include <Image/IImage.h>
#include <Image/IImageModification.h>

/// What the image transformers and the image document editor are told. A record's registered name stands above it.
namespace Image {

/// "Image.CutRectParams"
struct CCutRectParams {
    VObj::CRect rect;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(rect);
    }
    friend bool operator==(const CCutRectParams&, const CCutRectParams&) = default;
};
using ICutRectParams = VObj::TParams<CCutRectParams>;

/// "Image.StretchParams"
struct CStretchParams {
    VObj::CSize size;
    /// Of the new image, in dots per inch; 0 keeps that of the old one.
    int32_t horizontalResolution = 0;
    int32_t verticalResolution = 0;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(size, horizontalResolution, verticalResolution);
    }
    friend bool operator==(const CStretchParams&, const CStretchParams&) = default;
};
using IStretchParams = VObj::TParams<CStretchParams>;

VOBJ_ENUM(EDithering, 2, Bayer, ErrorDiffusion);

/// "Image.DitheringBinarizationParams"
struct CDitheringParams {
    EDithering method{};

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(method);
    }
    friend bool operator==(const CDitheringParams&, const CDitheringParams&) = default;
};
using IDitheringParams = VObj::TParams<CDitheringParams>;

/// "Image.PaintingParams"
struct CPaintingParams {
    VObj::CPtr<IPaintRegions> regions;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(regions);
    }
};
using IPaintingParams = VObj::TParams<CPaintingParams>;

/// "Image.LevelsAdjustmentParams": levels between the input's points are spread between those of the output.
struct CLevelsAdjustmentParams {
    int32_t inputBlackPoint = 0;
    int32_t inputWhitePoint = 255;
    /// Where between the points lies what becomes the middle of the output, from 0 to 1.
    double mediumPoint = 0.5;
    int32_t outputBlackPoint = 0;
    int32_t outputWhitePoint = 255;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(inputBlackPoint, inputWhitePoint, mediumPoint, outputBlackPoint, outputWhitePoint);
    }
    friend bool operator==(const CLevelsAdjustmentParams&, const CLevelsAdjustmentParams&) = default;
};
using ILevelsAdjustmentParams = VObj::TParams<CLevelsAdjustmentParams>;

/// "Image.GarbageRemovalParams"
struct CGarbageRemovalParams {
    /// The largest width and height of what is removed, in pixels; below 1 the engine chooses it.
    int32_t garbageSize = -1;
    /// Null for the whole image.
    VObj::CPtr<IRegion> region;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(garbageSize, region);
    }
};
using IGarbageRemovalParams = VObj::TParams<CGarbageRemovalParams>;

/// What "Image.ProjectiveTransformationParamsFactory" makes.
struct CProjectiveTransformationParams {
    /// Becomes the whole image. It may reach beyond the old one.
    CQuad quad{};

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        for (VObj::CPoint& corner : quad) {
            archive.Serialize(corner);
        }
    }
    friend bool operator==(const CProjectiveTransformationParams&, const CProjectiveTransformationParams&) = default;
};
using IProjectiveTransformationParams = VObj::TParams<CProjectiveTransformationParams>;

/// "Image.ProjectiveTransformationParamsFactory"
class IProjectiveTransformationParamsFactory : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IProjectiveTransformationParams> CreateParams(VObj::CSize imageSize, const CQuad& quad) = 0;
};

/// "Image.BrightnessEqualizationParams"
struct CBrightnessEqualizationParams {
    bool hasWhiteBackground = false;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(hasWhiteBackground);
    }
    friend bool operator==(const CBrightnessEqualizationParams&, const CBrightnessEqualizationParams&) = default;
};
using IBrightnessEqualizationParams = VObj::TParams<CBrightnessEqualizationParams>;

VOBJ_ENUM(EFilteredColor, 4, Red, Green, Blue, Yellow);
VOBJ_ENUM(EColorFiltration, 3, Full, Background, Stamp);

/// "Image.ColorFiltrationParams"
struct CColorFiltrationParams {
    VObj::CPtr<IRegion> region;
    EFilteredColor color{};
    EColorFiltration mode{};

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(region, color, mode);
    }
};
using IColorFiltrationParams = VObj::TParams<CColorFiltrationParams>;

/// "Image.AveragingParams"
struct CAveragingParams {
    VObj::CPtr<IRegion> region;
    /// The side of the square that is averaged, odd.
    int32_t areaSize = 3;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(region, areaSize);
    }
};
using IAveragingParams = VObj::TParams<CAveragingParams>;

/// "Image.SigmaFilterParams"
struct CSigmaFilterParams {
    int32_t radius = 15;
    double threshold = 3;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(radius, threshold);
    }
    friend bool operator==(const CSigmaFilterParams&, const CSigmaFilterParams&) = default;
};
using ISigmaFilterParams = VObj::TParams<CSigmaFilterParams>;

VOBJ_ENUM(EDenoising, 2, Noise1, Noise2);

/// What "Image.DenoiseParamsCreator" makes.
struct CDenoiseParams {
    EDenoising mode{};
    bool hasLargeCharacters = false;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(mode, hasLargeCharacters);
    }
    friend bool operator==(const CDenoiseParams&, const CDenoiseParams&) = default;
};
using IDenoiseParams = VObj::TParams<CDenoiseParams>;

/// "Image.DenoiseParamsCreator"
class IDenoiseParamsCreator : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IDenoiseParams> CreateForSmallCharacters(const IImage& image, EDenoising mode) = 0;
    virtual VObj::CPtr<IDenoiseParams> CreateForLargeCharacters(const IImage& image, EDenoising mode) = 0;
};

/// What "Image.MultiscaleLocalContrastParamsCreator" makes.
struct CMultiscaleLocalContrastParams {
    VObj::CArray<int32_t> scales;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(scales);
    }
    friend bool operator==(const CMultiscaleLocalContrastParams&, const CMultiscaleLocalContrastParams&) = default;
};
using IMultiscaleLocalContrastParams = VObj::TParams<CMultiscaleLocalContrastParams>;

/// "Image.MultiscaleLocalContrastParamsCreator"
class IMultiscaleLocalContrastParamsCreator : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IMultiscaleLocalContrastParams> CreateParams(int32_t first, int32_t second, int32_t third) = 0;
};

/// A record without values: "Image.LocalContrastParams", "Image.TextureSmootherParams".
template <int Number>
struct TEmptyParams {
    void Serialize(VObj::CArchive& archive) { archive.SerializeVersion(0); }
    friend bool operator==(const TEmptyParams&, const TEmptyParams&) = default;
};
using ILocalContrastParams = VObj::TParams<TEmptyParams<0>>;
using ITextureSmootherParams = VObj::TParams<TEmptyParams<1>>;

}  // namespace Image
