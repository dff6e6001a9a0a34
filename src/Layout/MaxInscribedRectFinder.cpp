#include "Layout/MaxInscribedRectFinder.h"

#include <algorithm>

namespace Kavari {

namespace {

using VObj::CRect;
using CRects = VObj::CArray<CRect>;

int64_t GetArea(const CRect& rect) {
    return (int64_t{rect.right} - rect.left) * (int64_t{rect.bottom} - rect.top);
}

/// Whether the region of the rectangles, which go from top to bottom and from left to right, includes the other one.
bool Include(const CRects& rects, const CRect& inner) {
    int32_t y = inner.top;
    while (y < inner.bottom) {
        // In each band only the last rectangle that starts left of the inner one can include it.
        const auto nextBand = std::ranges::upper_bound(rects, y, {}, &CRect::top);
        if (nextBand == rects.begin()) {
            return false;
        }
        const int32_t top = std::prev(nextBand)->top;
        const auto band = std::ranges::lower_bound(rects.begin(), nextBand, top, {}, &CRect::top);
        const auto next = std::upper_bound(band, nextBand, inner.left,
                                           [](int32_t left, const CRect& rect) { return left < rect.left; });
        if (next == band || std::prev(next)->right < inner.right || std::prev(next)->bottom <= y) {
            return false;
        }
        y = std::prev(next)->bottom;
    }
    return true;
}

/// Grows one rectangle along the region.
CRect FindGreedily(const CRects& rects) {
    CRect best = rects.front();
    for (const CRect& rect : rects) {
        const int32_t innerLeft = std::max(best.left, rect.left);
        const int32_t innerRight = std::min(best.right, rect.right);
        if (rect.top <= best.bottom && innerLeft <= innerRight) {
            const CRect high{innerLeft, best.top, innerRight, std::max(best.bottom, rect.bottom)};
            const CRect wide{std::min(best.left, rect.left), rect.top, std::max(best.right, rect.right),
                             std::min(best.bottom, rect.bottom)};
            if (std::max(GetArea(high), GetArea(wide)) >= GetArea(best)) {
                best = GetArea(high) > GetArea(wide) ? high : wide;
            }
        }
        if (GetArea(rect) > GetArea(best)) {
            best = rect;
        }
    }
    return best;
}

/// Tries what lies between the edges of each two rectangles.
CRect FindByPairs(const CRects& rects) {
    CRect best;
    const auto consider = [&](const CRect& candidate) {
        if (!candidate.IsEmpty() && GetArea(candidate) > GetArea(best) && Include(rects, candidate)) {
            best = candidate;
        }
    };
    for (const CRect& one : rects) {
        for (const CRect& other : rects) {
            consider({one.left, other.top, other.right, one.bottom});
            consider({one.left, one.top, other.right, other.bottom});
        }
    }
    return best;
}

CRect FindInscribedRect(const CRects& rects) {
    if (rects.size() < 2) {
        return rects.empty() ? CRect() : rects.front();
    }
    const CRect greedy = FindGreedily(rects);
    const CRect paired = FindByPairs(rects);
    return GetArea(greedy) > GetArea(paired) ? greedy : paired;
}

}  // namespace

VObj::CRect CMaxInscribedRectFinder::GetInscribedRect(const Image::IRegion& region) {
    if (!lastRegion || !lastRegion->IsEqual(region)) {
        lastRect = FindInscribedRect(region.GetRects());
        lastRegion = region.Copy();
    }
    return lastRect;
}

}  // namespace Kavari
