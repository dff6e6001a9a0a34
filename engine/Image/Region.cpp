#include "Image/Region.h"

#include <algorithm>
#include <limits>
#include <span>

namespace Image {

namespace {

using CRects = VObj::CArray<VObj::CRect>;
using CRun = std::span<const VObj::CRect>;

/// Beyond every coordinate.
constexpr int64_t Nowhere = std::numeric_limits<int64_t>::max();

/// Reads a region's bands downwards.
class CBands {
public:
    explicit CBands(CRun regionRects) : rest(regionRects) { TakeBand(); }

    /// The first line from which on the region is not as it is on this one, which must not lie above earlier ones.
    int64_t NextChange(int64_t y) const {
        return band.empty() ? Nowhere : y < band.front().top ? band.front().top : band.front().bottom;
    }
    /// The rectangles that cross the line.
    CRun At(int64_t y) {
        if (!band.empty() && y >= band.front().bottom) {
            TakeBand();
        }
        return band.empty() || y < band.front().top ? CRun() : band;
    }

private:
    CRun rest;
    CRun band;

    void TakeBand() {
        const auto isInBand = [&](const VObj::CRect& rect) { return rect.top == rest.front().top; };
        const auto end = std::ranges::find_if_not(rest, isInBand);
        band = rest.first(static_cast<std::size_t>(end - rest.begin()));
        rest = rest.subspan(band.size());
    }
};

/// The x at which the band is entered or left the n-th time.
int64_t Edge(CRun band, std::size_t n) {
    return n / 2 == band.size() ? Nowhere : n % 2 == 0 ? band[n / 2].left : band[n / 2].right;
}

/// Adds the band from `top` to `bottom` of the points whose being in `a` and in `b` fits `isWanted`.
template <class Wanted>
void AddBand(CRects& result, int32_t top, int32_t bottom, CRun a, CRun b, Wanted&& isWanted) {
    std::size_t edgesOfA = 0;
    std::size_t edgesOfB = 0;
    bool isInside = false;
    for (;;) {
        const int64_t x = std::min(Edge(a, edgesOfA), Edge(b, edgesOfB));
        if (x == Nowhere) {
            return;
        }
        edgesOfA += Edge(a, edgesOfA) == x;
        edgesOfB += Edge(b, edgesOfB) == x;
        if (isWanted(edgesOfA % 2 != 0, edgesOfB % 2 != 0) != isInside) {
            isInside = !isInside;
            if (isInside) {
                result.push_back({static_cast<int32_t>(x), top, 0, bottom});
            } else {
                result.back().right = static_cast<int32_t>(x);
            }
        }
    }
}

/// Whether the second band goes on where the first one ends, with the same runs.
bool CanJoin(CRun upper, CRun lower) {
    return !upper.empty() && !lower.empty() && upper.front().bottom == lower.front().top &&
           std::ranges::equal(upper, lower, [](const VObj::CRect& a, const VObj::CRect& b) {
               return a.left == b.left && a.right == b.right;
           });
}

/// The points whose being in `a` and in `b` fits `isWanted`, which those in neither must not.
template <class Wanted>
CRects Combine(const CRects& a, const CRects& b, Wanted&& isWanted) {
    CRects result;
    std::size_t lastBand = 0;
    CBands bandsOfA(a);
    CBands bandsOfB(b);
    constexpr int64_t above = std::numeric_limits<int64_t>::min();
    for (int64_t top = std::min(bandsOfA.NextChange(above), bandsOfB.NextChange(above)); top != Nowhere;) {
        const CRun runsOfA = bandsOfA.At(top);
        const CRun runsOfB = bandsOfB.At(top);
        const int64_t bottom = std::min(bandsOfA.NextChange(top), bandsOfB.NextChange(top));
        if (bottom == Nowhere) {
            break;
        }
        const std::size_t band = result.size();
        AddBand(result, static_cast<int32_t>(top), static_cast<int32_t>(bottom), runsOfA, runsOfB, isWanted);
        const CRun added = CRun(result).subspan(band);
        if (CanJoin(CRun(result).subspan(lastBand, band - lastBand), added)) {
            result.resize(band);
            std::for_each(result.begin() + static_cast<std::ptrdiff_t>(lastBand), result.end(),
                          [&](VObj::CRect& rect) { rect.bottom = static_cast<int32_t>(bottom); });
        } else if (!added.empty()) {
            lastBand = band;
        }
        top = bottom;
    }
    return result;
}

constexpr auto InEither = [](bool inA, bool inB) { return inA || inB; };
constexpr auto InBoth = [](bool inA, bool inB) { return inA && inB; };
constexpr auto InFirstOnly = [](bool inA, bool inB) { return inA && !inB; };

CRects Union(CRun rects) {
    if (rects.size() < 2) {
        return rects.empty() || rects.front().IsEmpty() ? CRects() : CRects{rects.front()};
    }
    const std::size_t half = rects.size() / 2;
    return Combine(Union(rects.first(half)), Union(rects.subspan(half)), InEither);
}

/// Whether the rectangles are what `Combine` makes of their area.
bool AreCanonical(CRun rects) {
    CRun upper;
    while (!rects.empty()) {
        const auto isOtherBand = [&](const VObj::CRect& rect) { return rect.top != rects.front().top; };
        const CRun band =
            rects.first(static_cast<std::size_t>(std::ranges::find_if(rects, isOtherBand) - rects.begin()));
        for (std::size_t i = 0; i < band.size(); ++i) {
            if (band[i].IsEmpty() || band[i].bottom != band[0].bottom || (i > 0 && band[i - 1].right >= band[i].left)) {
                return false;
            }
        }
        if (!upper.empty() && (upper[0].bottom > band[0].top || CanJoin(upper, band))) {
            return false;
        }
        upper = band;
        rects = rects.subspan(band.size());
    }
    return true;
}

}  // namespace

VObj::CRect CRegion::GetBoundingRect() const {
    if (rects.empty()) {
        return {};
    }
    VObj::CRect bounds = rects.front();
    for (const VObj::CRect& rect : rects) {
        bounds.left = std::min(bounds.left, rect.left);
        bounds.right = std::max(bounds.right, rect.right);
        bounds.bottom = rect.bottom;
    }
    return bounds;
}

bool CRegion::IncludesRect(const VObj::CRect& rect) const {
    return Combine(Union({&rect, 1}), rects, InFirstOnly).empty();
}

bool CRegion::Includes(const IRegion& other) const {
    return Combine(other.GetRects(), rects, InFirstOnly).empty();
}

void CRegion::SetRects(const CRects& newRects) {
    rects = Union(newRects);
}

void CRegion::Translate(const VObj::CPoint& offset) {
    const auto fits = [](int64_t value) { return value == static_cast<int32_t>(value); };
    const VObj::CRect bounds = GetBoundingRect();
    VObj::Verify(fits(int64_t{bounds.left} + offset.x) && fits(int64_t{bounds.right} + offset.x) &&
                 fits(int64_t{bounds.top} + offset.y) && fits(int64_t{bounds.bottom} + offset.y));
    for (VObj::CRect& rect : rects) {
        rect = {rect.left + offset.x, rect.top + offset.y, rect.right + offset.x, rect.bottom + offset.y};
    }
}

void CRegion::Unite(const IRegion& other) {
    rects = Combine(rects, other.GetRects(), InEither);
}

void CRegion::Intersect(const IRegion& other) {
    rects = Combine(rects, other.GetRects(), InBoth);
}

void CRegion::Subtract(const IRegion& other) {
    rects = Combine(rects, other.GetRects(), InFirstOnly);
}

void CRegion::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    if (archive.IsStoring()) {
        archive.Store(rects);
        return;
    }
    CRects loaded = archive.Load<CRects>();
    archive.Check(AreCanonical(loaded));
    rects = std::move(loaded);
}

}  // namespace Image
