#pragma once

#include <Image/IRegion.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

inline VObj::CPtr<Image::IRegion> CreateRegion() {
    return VObj::CreateObject<Image::IRegion>(u"Image.Region");
}
inline VObj::CPtr<Image::IRegion> CreateRegion(const VObj::CRect& rect) {
    auto region = CreateRegion();
    region->SetRect(rect);
    return region;
}

inline int64_t GetArea(const VObj::CRect& rect) {
    return (int64_t{rect.right} - rect.left) * (int64_t{rect.bottom} - rect.top);
}

/// The rectangles of all the blocks' regions. They may overlap.
template <class Blocks>
VObj::CArray<VObj::CRect> CollectRects(const Blocks& blocks) {
    VObj::CArray<VObj::CRect> rects;
    for (const auto& block : blocks) {
        const auto& added = block->GetRegion().GetRects();
        rects.insert(rects.end(), added.begin(), added.end());
    }
    return rects;
}

// The same answers as those of `IRegion`, but quick ones for a rectangle in a region of many.

bool IsInside(const VObj::CRect& inner, const Image::IRegion& outer);
bool IsInside(const Image::IRegion& inner, const Image::IRegion& outer);

}  // namespace Kavari
