#pragma once

#include <Image/IRegion.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

inline VObj::CPtr<Image::IRegion> CreateRegion() {
    return VObj::CreateObject<Image::IRegion>(u"Image.Region");
}

/// The same answer as `outer.Includes(inner)`, which is slow for regions of many rectangles.
inline bool IsInside(const Image::IRegion& inner, const Image::IRegion& outer) {
    if (inner.IsEmpty()) {
        return true;
    }
    const VObj::CRect bounds = inner.GetBoundingRect();
    return outer.IsRectangle() ? outer.GetRects().front().IncludesRect(bounds)
                               : outer.GetBoundingRect().IncludesRect(bounds) && outer.Includes(inner);
}

}  // namespace Kavari
