#include "Recognition/Page/PunchHoles.h"

#include "Recognition/Page/CleanPage.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Recognition {

namespace {

/// Holes are looked for on a page that was made smaller, where a pixel is that many millimetres wide.
constexpr double Pixel = 0.25;

/// All in pixels of the small page.
struct CDisc {
    double x = 0;
    double y = 0;
    double radius = 0;
};

/// How much is black of a ring, or of the corners around a disc.
class CShare {
public:
    void Add(bool isBlack) {
        ++all;
        black += isBlack ? 1 : 0;
    }
    double Get() const { return all > 0 ? static_cast<double>(black) / all : 0; }

private:
    int32_t all = 0;
    int32_t black = 0;
};

/// Grows a disc from the middle of what is dark up to its edge. Letters may touch it, but it has none inside.
VObj::COptional<CDisc> GrowDisc(PIX* dark, const VObj::CRect& core) {
    constexpr int32_t most = 20;
    CDisc disc{(core.left + core.right - 1) / 2.0, (core.top + core.bottom - 1) / 2.0};
    std::array<CShare, most + 1> rings;
    const auto forEach = [&](int32_t reach, const auto& look) {
        for (auto y = static_cast<int32_t>(disc.y) - reach; y <= disc.y + reach; ++y) {
            for (auto x = static_cast<int32_t>(disc.x) - reach; x <= disc.x + reach; ++x) {
                l_uint32 isBlack = 0;
                pixGetPixel(dark, x, y, &isBlack);
                look(std::hypot(x - disc.x, y - disc.y), isBlack != 0);
            }
        }
    };
    forEach(most, [&](double far, bool isBlack) {
        if (far < most) {
            rings[static_cast<std::size_t>(far + 0.5)].Add(isBlack);
        }
    });
    const auto first = rings.begin() + 1;  // the one before is empty around the corner of a pixel
    const auto edge = std::find_if(first, rings.end(), [](const CShare& ring) { return ring.Get() < 0.7; });
    const auto isFull = [](const CShare& ring) { return ring.Get() > 0.97; };
    const auto isFree = [](const CShare& ring) { return ring.Get() < 0.4; };  // but for letters
    disc.radius = static_cast<double>(edge - rings.begin()) - 0.5;
    if (disc.radius * 2 * Pixel < 4.8 || disc.radius * 2 * Pixel > 8.5 || !std::all_of(first, edge - 2, isFull) ||
        !std::all_of(edge + 1, edge + 3, isFree)) {
        return std::nullopt;
    }
    CShare corners;  // of a square, all are black
    forEach(static_cast<int32_t>(disc.radius), [&](double far, bool isBlack) {
        if (far > disc.radius + 1) {
            corners.Add(isBlack);
        }
    });
    return corners.Get() < 0.6 ? VObj::COptional(disc) : std::nullopt;
}

/// Those near the edges that are all of one tone.
VObj::CArray<CDisc> FindDiscs(PIX* small, int32_t level) {
    constexpr int32_t side = 13;    // of a square inside the smallest hole
    constexpr int32_t inward = 18;  // millimetres that its middle may be away from the edge
    const CPix dark = Checked(pixThresholdToBinary(small, level));
    const int32_t margin = static_cast<int32_t>(inward / Pixel);
    const VObj::CRect inner = Widened(BoundsOf(small), -margin, -margin);
    VObj::CArray<CDisc> discs;
    for (const VObj::CRect& core : FindShapes(FindBricks(dark.get(), side, side).get())) {
        const VObj::CPoint middle = MiddleOf(core);
        const VObj::CRect inside{middle.x - side / 2, middle.y - side / 2, middle.x + side / 2, middle.y + side / 2};
        l_float32 variance = 0;
        BOX box{inside.left, inside.top, Width(inside), Height(inside), 0};
        if (std::max(Width(core), Height(core)) * Pixel > 9 || std::abs(Width(core) - Height(core)) > 4 ||
            inner.IncludesRect({middle.x, middle.y, middle.x + 1, middle.y + 1}) ||
            pixVarianceInRect(small, &box, &variance) != 0 || variance > 8) {
            continue;
        }
        if (const auto disc = GrowDisc(dark.get(), core)) {
            discs.push_back(*disc);
        }
    }
    return discs;
}

/// Whether two lie above or beside each other as far apart as punches make holes.
bool ArePunchedTogether(const CDisc& a, const CDisc& b) {
    const double apart = std::hypot(a.x - b.x, a.y - b.y) * Pixel;
    return std::min(std::abs(a.x - b.x), std::abs(a.y - b.y)) < apart / Pixel / 20 &&
           std::abs(a.radius - b.radius) <= 2 && std::ranges::any_of(std::array{70.0, 80.0, 108.0}, [=](double usual) {
               return std::abs(apart - usual) < usual / 25;
           });
}

void Clear(PIX* gray, const CDisc& disc, double scale, int32_t paper) {
    const double x = (disc.x + 0.5) * scale;
    const double y = (disc.y + 0.5) * scale;
    const double reach = (disc.radius + 1.5) * scale;  // with its blurred edge
    const VObj::CRect place = Common({static_cast<int32_t>(x - reach), static_cast<int32_t>(y - reach),
                                      static_cast<int32_t>(x + reach) + 1, static_cast<int32_t>(y + reach) + 1},
                                     BoundsOf(gray));
    for (int32_t row = place.top; row < place.bottom; ++row) {
        for (int32_t column = place.left; column < place.right; ++column) {
            if (std::hypot(column + 0.5 - x, row + 0.5 - y) <= reach) {
                pixSetPixel(gray, column, row, static_cast<l_uint32>(paper));
            }
        }
    }
}

}  // namespace

void ClearPunchHoles(PIX* gray, int32_t resolution) {
    constexpr double inch = 25.4;
    const double scale = resolution * Pixel / inch;
    const auto factor = static_cast<float>(1 / scale);
    const CPix small(scale > 0.9 ? pixScaleGeneral(gray, factor, factor, 0, 0) : nullptr);
    if (small == nullptr) {
        return;  // too coarse, or too small a picture
    }
    const int32_t paper = MeasurePaper(gray);
    VObj::CArray<CDisc> holes = FindDiscs(small.get(), paper * 4 / 10);
    // Discs of a paler tone may be printed.
    const VObj::CArray<CDisc> pale = FindDiscs(small.get(), paper * 85 / 100);
    std::ranges::copy_if(pale, std::back_inserter(holes), [&](const CDisc& disc) {
        return std::ranges::any_of(pale, [&](const CDisc& other) { return ArePunchedTogether(disc, other); });
    });
    for (const CDisc& hole : holes) {
        Clear(gray, hole, scale, paper);
    }
}

}  // namespace Recognition
