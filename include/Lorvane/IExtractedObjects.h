#pragma once

#include <Image/ICoordinatesConverter.h>
#include <Image/IImage.h>
#include <Image/IRegion.h>

/// What document analysis sees on an image before it makes blocks: lines, letters, marks. All of it is data; places are
/// those of the page's image.
namespace Lorvane {

/// How a connected shape looks, in numbers of the component's own.
struct CRaster {
    std::array<int32_t, 4> numbers{};
    std::array<int16_t, 2> smallNumbers{};
};

struct CExtractedObject {
    VObj::CRect bounds;
    /// Its exact place; null where the bounds say it all.
    VObj::CPtr<Image::IRegion> region;
    VObj::COptional<CRaster> raster;
    bool isVertical = false;
};

struct CBlackSeparator : CExtractedObject {};
struct CRasterComponent : CExtractedObject {};
struct CDottedSeparator : CExtractedObject {
    VObj::CArray<CRasterComponent> dots;
};
struct CWhiteSeparator : CExtractedObject {
    bool isSecondary = false;
};
struct CInvertedZone : CExtractedObject {};
struct CWordFragment : CExtractedObject {
    /// Bits 0 to 9.
    uint32_t attributes = 0;
};
struct CCheckmark : CExtractedObject {
    enum class EShape : int32_t { Square = 0, Round = 1 };
    EShape shape{};
};
struct CAnchor : CExtractedObject {
    /// 0 to 3 and 0 to 4.
    int32_t kind = 0;
    int32_t value = 0;
    int32_t data = 0;
};
struct CFace : CExtractedObject {};

class IExtractedObjects : public virtual VObj::IObject {
public:
    VObj::CArray<CBlackSeparator> horizontalBlackSeparators;
    VObj::CArray<CBlackSeparator> verticalBlackSeparators;
    VObj::CArray<CDottedSeparator> horizontalDottedSeparators;
    VObj::CArray<CDottedSeparator> verticalDottedSeparators;
    VObj::CArray<CWhiteSeparator> horizontalWhiteSeparators;
    VObj::CArray<CWhiteSeparator> verticalWhiteSeparators;
    VObj::CArray<CInvertedZone> invertedZones;
    VObj::CArray<CRasterComponent> rasterComponents;
    VObj::CArray<CWordFragment> horizontalWordFragments;
    VObj::CArray<CWordFragment> verticalWordFragments;
    VObj::CArray<CCheckmark> checkmarks;
    VObj::CArray<CAnchor> anchors;
    VObj::CArray<CFace> faces;
};

/// The objects with the images that they were found on.
class IExtractedObjectsSet : public virtual VObj::IObject {
public:
    /// May be null.
    VObj::CPtr<IExtractedObjects> objects;
    /// Of black and white, grey and colours; each may be null, but not all.
    std::array<VObj::CPtr<Image::IImage>, 3> images;
    /// What maps a place on the image to one on the page, first the one, then the other. Each may be null.
    std::array<VObj::CPtr<Image::ICoordinatesConverter>, 2> converters;
    /// 1 to mix in what the text layer tells.
    int32_t mixinOption = 0;
};

}  // namespace Lorvane
