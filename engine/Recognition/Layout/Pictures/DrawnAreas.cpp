#include "Recognition/Layout/Pictures/DrawnAreas.h"

#include "Recognition/Layout/Pictures/Pictures.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <numeric>

namespace Recognition {

namespace {

using EKind = Drawings::CDrawnShape::EKind;

/// Whether a dark area has other edges than level and upright ones.
bool IsRound(PIX* area) {
    constexpr int32_t shortest = 7;
    const CPix inside = Checked(pixErodeBrick(nullptr, area, 3, 3));
    const CPix edge = Checked(pixSubtract(nullptr, area, inside.get()));
    const CPix lines = FindBricks(edge.get(), shortest, 1);
    const CPix upright = FindBricks(edge.get(), 1, shortest);
    pixOr(lines.get(), lines.get(), upright.get());
    return GetBlackShare(lines.get()) < 0.8f * GetBlackShare(edge.get());
}

std::ptrdiff_t CountLettersOn(const VObj::CRect& place, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    return std::ranges::count_if(shapes, [&](const VObj::CRect& letter) {
        return Height(letter) >= LeastLetterHeight(resolution) &&
               std::max(Width(letter), Height(letter)) < resolution / 4 && CoversMost(place, letter);
    });
}

/// A box that isn't quite straight is one, too, if it lies behind a line of text or holds more than labels.
bool IsBox(PIX* area, const VObj::CRect& place, const VObj::CArray<VObj::CRect>& shapes,
           const VObj::CArray<VObj::CRect>& rows, int32_t resolution) {
    constexpr std::ptrdiff_t mostLabels = 4;
    if (GetBlackShare(area) > 0.93f) {
        return true;
    }
    const auto isInside = [&](const VObj::CRect& row) { return CoversMost(place, row); };
    const auto isBeforeIt = [&](const VObj::CRect& row) { return isInside(row) && 3 * Height(row) > Height(place); };
    return std::ranges::any_of(rows, isBeforeIt) ||
           ((std::ranges::count_if(rows, isInside) > mostLabels || !IsRound(area)) &&
            CountLettersOn(place, shapes, resolution) > 0);
}

/// Whether an area is a box in the line of a text rather than a stroke of its letters, which is thinner, or what their
/// soft edges leave.
bool IsDarkBox(PIX* ground, const VObj::CRect& shape, const VObj::CRect& place, int32_t paper, int32_t resolution) {
    l_uint32 level = 255;
    return std::min(Width(place), Height(place)) * 4 >= resolution &&
           pixGetRankValue(Cut(ground, shape).get(), 1, 0.5f, &level) == 0 &&
           static_cast<int32_t>(level) * 20 < paper * 17;
}

/// Whether a large area goes from light to dark behind a few notes, as the ground of a chart does.
bool Fades(PIX* ground, const VObj::CRect& shape, const VObj::CRect& place, const VObj::CArray<VObj::CRect>& shapes,
           const VObj::CArray<VObj::CRect>& rows, int32_t resolution) {
    constexpr l_uint32 least = 50;
    constexpr std::ptrdiff_t fewestLetters = 30;
    l_uint32 darkest = 0;
    l_uint32 lightest = 0;
    const CPix levels = Cut(ground, shape);
    const auto addText = [&](int64_t sum, const VObj::CRect& row) { return sum + Area(Common(place, row)); };
    return std::min(Width(place), Height(place)) >= 2 * resolution &&
           pixGetRankValue(levels.get(), 1, 0.1f, &darkest) == 0 &&
           pixGetRankValue(levels.get(), 1, 0.9f, &lightest) == 0 && lightest - darkest > least &&
           CountLettersOn(place, shapes, resolution) >= fewestLetters &&
           std::accumulate(rows.begin(), rows.end(), int64_t{0}, addText) * 20 < Area(place);
}

}  // namespace

bool HasClearEdge(PIX* ground, PIX* areas, const VObj::CRect& shape, float lightest, int32_t stains) {
    constexpr int32_t rim = 4;
    const VObj::CRect around = Common(Widened(shape, rim, rim), BoundsOf(ground));
    const CPix levels = Cut(ground, around);
    const CPix area = Cut(areas, around);
    const CPix inside = Checked(pixErodeBrick(nullptr, area.get(), 2 * rim + 1, 2 * rim + 1));
    pixXor(inside.get(), inside.get(), area.get());
    const CPix outside = Checked(pixDilateBrick(nullptr, area.get(), 2 * rim + 1, 2 * rim + 1));
    pixXor(outside.get(), outside.get(), area.get());
    l_float32 inner = 0;
    l_float32 outer = 0;
    return pixGetAverageMasked(levels.get(), inside.get(), 0, 0, 1, L_MEAN_ABSVAL, &inner) != 0 ||
           pixGetAverageMasked(levels.get(), outside.get(), 0, 0, 1, L_MEAN_ABSVAL, &outer) != 0 ||
           inner < std::min(lightest * outer, outer - 6 * static_cast<float>(stains));
}

bool IsMarkedField(const CStraightPage& page, const VObj::CRect& place) {
    const int32_t rim = page.resolution / 40;
    const VObj::CRect inside = Widened(place, -rim, 0);
    if (Height(place) * 5 > page.resolution * 3 || Width(place) < Height(place) ||
        MeasureUsualColors(page.pix.gray.get(), place) < 0.6f) {
        return false;
    }
    const CPix ink = Cut(page.pix.binary.get(), place);
    pixCloseSafeBrick(ink.get(), ink.get(), 3, 3);
    const auto findLines = [&](int32_t width, int32_t height) {
        return Moved(FindInked(FindBricks(ink.get(), width, height).get(), BoundsOf(ink.get())), place.left, place.top);
    };
    const VObj::CRect level = findLines(Width(place) / 2, 1);
    const VObj::CRect upright = findLines(1, Height(place) / 2);
    return 2 * Height(level) > Height(place) && 3 * Width(upright) > 2 * Width(place) && inside.IncludesRect(upright);
}

int32_t MeasureStains(PIX* ground) {
    constexpr int32_t step = 5;
    const CPix lightest = Checked(pixDilateGray(ground, step, step));
    const CPix darkest = Checked(pixErodeGray(ground, step, step));
    const CPix contrast = Checked(pixSubtractGray(nullptr, lightest.get(), darkest.get()));
    l_uint32 usual = 0;
    return pixGetRankValue(contrast.get(), 1, 0.5f, &usual) == 0 ? static_cast<int32_t>(usual) : 0;
}

VObj::CArray<CDrawnArea> FindDrawnAreas(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                        const VObj::CArray<VObj::CRect>& rows, PIX* ground, int32_t scale) {
    if (MayBePhoto(page)) {  // photographed paper is dark for other reasons
        return {};
    }
    const int32_t resolution = page.resolution;
    const VObj::CRect whole = BoundsOf(page.pix.gray.get());
    const int32_t paper = MeasurePaper(page.pix.gray.get());
    const int32_t thinnest = std::max(resolution / scale / 16, 1);
    const int32_t stains = MeasureStains(ground);
    VObj::CArray<CDrawnArea> found;
    for (const int32_t percent : {97, 90, 80, 65}) {  // of the paper's lightness
        const CPix tinted = Checked(pixThresholdToBinary(ground, paper * percent / 100));
        const CPix areas = FindBricks(tinted.get(), thinnest, thinnest);
        const float lightest = found.empty() ? 0.975f : 0.95f;  // tinted grounds are less even than paper
        for (const VObj::CRect& shape : FindShapes(areas.get())) {
            const VObj::CRect place = Common(Enlarged(shape, scale), whole);
            const auto isKnown = [&](const CDrawnArea& area) {
                return CoversMost(place, area.place) && Area(area.place) * 10 > Area(place) * 9;
            };
            const auto isStroke = [&](const VObj::CRect& row) {  // of large letters
                return CoversMost(row, place) && !IsDarkBox(ground, shape, place, paper, resolution);
            };
            if (std::max(Width(place), Height(place)) >= resolution / 12 && Area(place) * 2 <= Area(whole) &&
                std::ranges::none_of(found, isKnown) && std::ranges::none_of(rows, isStroke) &&
                HasClearEdge(ground, areas.get(), shape, lightest, stains)) {
                const bool isBox = IsBox(Cut(areas.get(), shape).get(), place, shapes, rows, resolution);
                const bool fades = Fades(ground, shape, place, shapes, rows, resolution);
                found.push_back({place,
                                 fades   ? EKind::Picture
                                 : isBox ? EKind::Area
                                         : EKind::Drawing,
                                 IsMarkedField(page, place)});
            }
        }
    }
    return found;
}

}  // namespace Recognition
