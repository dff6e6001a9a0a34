#pragma once

#include <Image/IRegion.h>
#include <Kavari/BlockColor.h>

#include <VObj/Archive/Params.h>
#include <VObj/Archive/StoredObjects.h>

namespace Image {

/// An area and its new colour.
struct CRegionFill {
    VObj::CPtr<const IRegion> region;
    Kavari::CBlockColor color;

    void Serialize(VObj::CArchive& archive) {
        if (archive.IsLoading()) {
            region = VObj::As<const IRegion>(archive.ReadObject(VObj::IsKindOf<IRegion>));
            archive.Check(static_cast<bool>(region));
        } else {
            archive.WriteObject(region.Get());
        }
        archive.Serialize(color);
    }
    friend bool operator==(const CRegionFill& a, const CRegionFill& b) {
        return a.color == b.color && a.region->IsEqual(*b.region);
    }
};

/// "Image.PaintRegions": areas to be painted over, the last one uppermost.
struct CPaintRegions {
    VObj::CArray<CRegionFill> fills;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(fills);
    }
    friend bool operator==(const CPaintRegions&, const CPaintRegions&) = default;
};
using IPaintRegions = VObj::TParams<CPaintRegions>;

/// "Image.ImageModification": changes to parts of an image. They are made in this order.
struct CImageModification {
    /// The colour of the paper.
    Kavari::CBlockColor ground = Kavari::WhiteColor;
    /// Whole areas.
    VObj::CArray<CRegionFill> fills;
    /// What is black there in the black-and-white image.
    VObj::CArray<CRegionFill> inkFills;
    /// What is white there in the black-and-white image.
    VObj::CArray<CRegionFill> groundFills;
    /// Areas of the black-and-white image that become black or white. In an image with more colours the pixels that
    /// change there go from dark to light or back.
    VObj::CArray<CRegionFill> blackAndWhiteFills;

    /// Version 1; version 0 held bytes that nobody knows.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(1, 1);
        archive.Serialize(ground, fills, inkFills, groundFills, blackAndWhiteFills);
    }
    friend bool operator==(const CImageModification&, const CImageModification&) = default;
};
using IImageModification = VObj::TParams<CImageModification>;

}  // namespace Image
