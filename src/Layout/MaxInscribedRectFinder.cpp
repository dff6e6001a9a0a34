/*
 * Looks for a large rectangle in a region by two methods, one growing a rectangle in a single pass
 * and one combining edges of pairs, and takes the larger result. The finder keeps the last region
 * and its answer, and searches again only when a region differs. Ties are settled by fixed rules,
 * so equal regions give equal answers.
 */
#include "Layout/MaxInscribedRectFinder.h"

#include "Layout/Regions.h"

#include <algorithm>

namespace Kavari {

namespace {

using VObj::CRect;
using CRects = VObj::CArray<CRect>;

/// Grows one rectangle along the region.
CRect FindGreedily(const CRects& rects) {
    CRect best = rects.front();
    for (const CRect& rect : rects) {
        const int32_t innerLeft = std::max(best.left, rect.left);
        const int32_t innerRight = std::min(best.right, rect.right);
        if (rect.top <= best.bottom && innerLeft <= innerRight) {
            // `high` keeps the shared width and adds height, `wide` the reverse. With best
            // 0,0,10,10 (left, top, right, bottom) and rect 2,10,8,20, `high` is 2,0,8,20 with
            // area 120 and `wide` has no height, so `high` replaces the 100.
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
CRect FindByPairs(const Image::IRegion& region) {
    const CRects& rects = region.GetRects();
    CRect best;
    const auto consider = [&](const CRect& candidate) {
        // The area is compared first, so that the costlier test against the region is made only
        // for candidates that would win.
        if (!candidate.IsEmpty() && GetArea(candidate) > GetArea(best) && IsInside(candidate, region)) {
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

CRect FindInscribedRect(const Image::IRegion& region) {
    const CRects& rects = region.GetRects();
    if (rects.size() < 2) {
        return rects.empty() ? CRect() : rects.front();
    }
    const CRect greedy = FindGreedily(rects);
    const CRect paired = FindByPairs(region);
    return GetArea(greedy) > GetArea(paired) ? greedy : paired;
}

}  // namespace

VObj::CRect CMaxInscribedRectFinder::GetInscribedRect(const Image::IRegion& region) {
    if (!lastRegion || !lastRegion->IsEqual(region)) {
        lastRect = FindInscribedRect(region);
        // A copy, so that later changes to the caller's region cannot alter what the next question
        // is compared with.
        lastRegion = region.Copy();
    }
    return lastRect;
}

}  // namespace Kavari
