#include "Recognition/Layout/Pictures/Panels.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

/// Of the ground: letters are about as high as a few of its pixels.
constexpr int32_t Resolution = 75;

/// The lightness of a place without its letters and lines. Null for too small a one.
CPix FindGround(const CStraightPage& page, const VObj::CRect& place) {
    constexpr int32_t fewest = 40;  // of 255 parts
    const float scale = static_cast<float>(Resolution) / static_cast<float>(page.resolution);
    const CPix gray = Cut(page.pix.gray.get(), place);
    const CPix ink = Checked(pixDilateBrick(nullptr, Cut(page.pix.binary.get(), place).get(), 3, 3));
    pixSetMasked(gray.get(), ink.get(), 0);
    const CPix ground(pixScaleAreaMap(gray.get(), scale, scale));
    const CPix shares(pixScaleAreaMap(Checked(pixConvert1To8(nullptr, ink.get(), 255, 0)).get(), scale, scale));
    if (ground == nullptr || shares == nullptr) {
        return nullptr;
    }
    for (int32_t y = 0; y < pixGetHeight(ground.get()); ++y) {
        for (int32_t x = 0; x < pixGetWidth(ground.get()); ++x) {
            const int32_t share = GET_DATA_BYTE(GetRow(shares.get(), y), x);
            l_uint32* const row = GetRow(ground.get(), y);
            SET_DATA_BYTE(row, x, share < fewest ? 0 : std::min(GET_DATA_BYTE(row, x) * 255 / share, 255));
        }
    }
    const CPix inked = Checked(pixThresholdToBinary(ground.get(), 1));
    const CPix beside = Checked(pixDilateGray(ground.get(), 5, 5));
    pixCombineMasked(ground.get(), beside.get(), inked.get());
    return Checked(pixMedianFilter(ground.get(), 3, 3));
}

/// The lightness that so much of a place on the ground doesn't exceed.
int32_t GetLevel(PIX* ground, const VObj::CRect& place, float share) {
    l_uint32 level = 0;
    const CPix part = Cut(ground, place);
    return part != nullptr && pixGetRankValue(part.get(), 1, share, &level) == 0 ? static_cast<int32_t>(level) : 0;
}

/// Whether the ground differs from a box on all its sides, further than a line is wide.
bool StandsOut(PIX* ground, const VObj::CRect& box, bool isLight, int32_t least) {
    constexpr int32_t line = 3;
    constexpr float most = 0.9f;
    const int32_t own = GetLevel(ground, Widened(box, -1, -1), isLight ? 0.4f : 0.6f);
    const auto differs = [&](const VObj::CRect& side) {
        return isLight ? GetLevel(ground, side, most) < own - least : GetLevel(ground, side, 1 - most) > own + least;
    };
    for (int32_t away = 2; away <= line; ++away) {
        const VObj::CRect around = Widened(box, away, away);
        if (!differs({around.left, around.top, around.right, around.top + 1}) ||
            !differs({around.left, around.bottom - 1, around.right, around.bottom}) ||
            !differs({around.left, around.top, around.left + 1, around.bottom}) ||
            !differs({around.right - 1, around.top, around.right, around.bottom})) {
            return false;
        }
    }
    return true;
}

bool IsFilled(PIX* binary, const VObj::CRect& shape) {
    const CPix own = CutShape(binary, shape);
    const CPix holes = Checked(pixHolesByFilling(own.get(), 4));
    pixOr(own.get(), own.get(), holes.get());
    return GetBlackShare(own.get()) > 0.9f;
}

}  // namespace

VObj::CArray<VObj::CRect> FindPanels(const CStraightPage& page, const VObj::CRect& place) {
    constexpr int32_t smallest = Resolution / 12;
    constexpr int32_t edge = 3;
    const CPix ground = FindGround(page, place);
    if (ground == nullptr) {
        return {};
    }
    const VObj::CRect whole = BoundsOf(ground.get());
    const VObj::CRect inside = Widened(whole, -edge, -edge);
    const int32_t paper = MeasurePaper(page.pix.gray.get());
    const int32_t step = std::max(paper / 40, 3);
    const int32_t lightest = GetLevel(ground.get(), whole, 0.98f);
    VObj::CArray<VObj::CRect> panels;
    for (int32_t level = GetLevel(ground.get(), whole, 0.02f) + step; level < lightest; level += step) {
        const CPix binary = Checked(pixThresholdToBinary(ground.get(), level));
        for (const bool isLight : {false, true}) {
            for (const VObj::CRect& shape : FindShapes(binary.get(), 4)) {
                const auto isKnown = [&](const VObj::CRect& panel) {
                    return Area(Common(panel, shape)) * 10 > std::max(Area(panel), Area(shape)) * 8;
                };
                if (std::min(Width(shape), Height(shape)) >= smallest && inside.IncludesRect(shape) &&
                    std::ranges::none_of(panels, isKnown) && IsFilled(binary.get(), shape) &&
                    StandsOut(ground.get(), shape, isLight, paper * 3 / 100)) {
                    panels.push_back(shape);
                }
            }
            pixInvert(binary.get(), binary.get());
        }
    }
    for (VObj::CRect& panel : panels) {
        panel = Moved({panel.left * page.resolution / Resolution, panel.top * page.resolution / Resolution,
                       panel.right * page.resolution / Resolution, panel.bottom * page.resolution / Resolution},
                      place.left, place.top);
    }
    return panels;
}

}  // namespace Recognition
