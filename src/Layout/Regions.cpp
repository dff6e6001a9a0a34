#include "Layout/Regions.h"

#include <algorithm>

namespace Kavari {

bool IsInside(const VObj::CRect& inner, const Image::IRegion& outer) {
    // They go from top to bottom and from left to right.
    const VObj::CArray<VObj::CRect>& rects = outer.GetRects();
    int32_t y = inner.top;
    while (y < inner.bottom) {
        // In each band only the last rectangle that starts left of the inner one can include it.
        const auto nextBand = std::ranges::upper_bound(rects, y, {}, &VObj::CRect::top);
        if (nextBand == rects.begin()) {
            return false;
        }
        const int32_t top = std::prev(nextBand)->top;
        const auto band = std::ranges::lower_bound(rects.begin(), nextBand, top, {}, &VObj::CRect::top);
        const auto next = std::upper_bound(band, nextBand, inner.left,
                                           [](int32_t left, const VObj::CRect& rect) { return left < rect.left; });
        if (next == band || std::prev(next)->right < inner.right || std::prev(next)->bottom <= y) {
            return false;
        }
        y = std::prev(next)->bottom;
    }
    return true;
}

bool IsInside(const Image::IRegion& inner, const Image::IRegion& outer) {
    if (inner.IsEmpty() || inner.IsRectangle()) {
        return IsInside(inner.GetBoundingRect(), outer);
    }
    return outer.IsRectangle() ? outer.GetRects().front().IncludesRect(inner.GetBoundingRect()) : outer.Includes(inner);
}

}  // namespace Kavari
