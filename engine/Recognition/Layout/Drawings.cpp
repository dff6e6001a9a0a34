#include "Recognition/Layout/Drawings.h"

#include "Recognition/Layout/Pictures.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <numeric>

namespace Recognition {

namespace {

/// Joins the parts of drawings that lie close to each other.
void JoinClose(VObj::CArray<VObj::CRect>& parts, int32_t gap) {
    for (std::size_t count = 0; count != parts.size();) {  // what was joined may have come close to others
        count = parts.size();
        for (auto part = parts.begin(); part != parts.end(); ++part) {
            const VObj::CRect around = Widened(*part, gap, gap);
            const auto isApart = [&](const VObj::CRect& other) { return Common(other, around).IsEmpty(); };
            const auto close = std::stable_partition(part + 1, parts.end(), isApart);
            *part = std::accumulate(close, parts.end(), *part, Joined);
            parts.erase(close, parts.end());
        }
    }
}

/// What is too thin for a drawing belongs to the next one that is as tall and stands at the same height.
void JoinThin(VObj::CArray<VObj::CRect>& parts, int32_t resolution) {
    const auto isThin = [=](const VObj::CRect& part) {
        return Width(part) < resolution / 4 && Height(part) > resolution / 2;
    };
    for (auto thin = std::ranges::find_if(parts, isThin); thin != parts.end();
         thin = std::ranges::find_if(parts, isThin)) {
        const VObj::CRect part = *thin;
        parts.erase(thin);
        const auto measure = [&](const VObj::CRect& other) {
            const bool isBeside =
                std::max(std::abs(other.top - part.top), std::abs(other.bottom - part.bottom)) < resolution / 30;
            return isBeside ? std::max(other.left - part.right, part.left - other.right) : INT32_MAX;
        };
        const auto next = std::ranges::min_element(parts, {}, measure);
        if (next != parts.end() && measure(*next) < Height(part)) {
            *next = Joined(*next, part);
        }
    }
}

/// Whether the lines leave no room for text somewhere, or not all are level or upright. All else is a frame or a table,
/// whatever was written or ticked there.
bool IsDrawn(PIX* part, int32_t resolution) {
    const int32_t largest = resolution / 4;
    const CPix own = Checked(pixSelectBySize(part, largest, largest, 8, L_SELECT_IF_EITHER, L_SELECT_IF_GTE, nullptr));
    PIX* const ink = own.get();
    const int32_t shortest = std::max(resolution / 10, 1);
    const int32_t solid = std::max(resolution / 12, 1);
    const CPix lines = Checked(pixOpenCompBrick(nullptr, ink, shortest, 1));
    const CPix down = Checked(pixOpenCompBrick(nullptr, ink, 1, shortest));
    pixOr(lines.get(), lines.get(), down.get());
    if (GetBlackShare(lines.get()) < 0.95f * GetBlackShare(ink)) {
        return true;
    }
    const CPix closed = Checked(pixCloseSafeBrick(nullptr, ink, shortest, shortest));
    const CPix narrow = Checked(pixOpenBrick(nullptr, closed.get(), solid, solid));
    return GetBlackShare(narrow.get()) > 0.1f * GetBlackShare(closed.get());
}

/// Whether a word stands in a drawing or is cut by its frame, as by that of a signature.
bool MeetsText(const VObj::CRect& drawing, VObj::CArray<VObj::CRect> letters, int32_t resolution) {
    constexpr int32_t shortestWord = 3;
    std::erase_if(letters, [&](const VObj::CRect& shape) {
        return Height(shape) <= LeastLetterHeight(resolution) ||
               std::max(Width(shape), Height(shape)) >= resolution / 4 || Common(shape, drawing).IsEmpty();
    });
    return std::ranges::any_of(FindRows(std::move(letters)),
                               [](const CShapeRow& row) { return row.count >= shortestWord; });
}

}  // namespace

VObj::CArray<VObj::CRect> FindDrawnPictures(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                            const VObj::CArray<VObj::CRect>& areas) {
    constexpr std::size_t most = 200;  // more are a map or a photo
    const int32_t resolution = page.resolution;
    PIX* const binary = page.pix.binary.get();
    VObj::CArray<VObj::CRect> drawings = shapes;
    std::erase_if(drawings, [&](const VObj::CRect& shape) {
        const auto [smaller, larger] = std::minmax({Width(shape), Height(shape)});
        return larger < resolution / 4 || smaller < resolution / 16 || Area(shape) * 2 > Area(BoundsOf(binary));
    });
    const auto isLetter = [&](const VObj::CRect& shape) {
        return Height(shape) < resolution && std::ranges::any_of(shapes, [&](const VObj::CRect& other) {
                   const int32_t gap = std::max(other.left - shape.right, shape.left - other.right);
                   return gap > -Width(shape) / 4 && gap * 3 < Height(shape) && Height(other) * 2 > Height(shape) &&
                          Height(other) * 2 < Height(shape) * 3 && Height(Common(shape, other)) * 2 > Height(shape);
               });
    };
    if (drawings.size() > most) {
        return {};
    }
    drawings.insert(drawings.end(), areas.begin(), areas.end());
    std::erase_if(drawings, isLetter);
    if (drawings.empty()) {
        return {};
    }
    JoinClose(drawings, resolution / 16);
    JoinThin(drawings, resolution);
    const VObj::CArray<VObj::CRect> scribbles = FindScribbles(page, shapes);
    std::erase_if(drawings, [&](const VObj::CRect& drawing) {
        const auto isScribble = [&](const VObj::CRect& scribble) {
            return CoversMost(drawing, scribble) && Area(drawing) * 2 < Area(scribble) * 3;
        };
        const auto isInside = [&](const VObj::CRect& area) { return CoversMost(area, drawing); };
        return std::min(Width(drawing), Height(drawing)) < resolution * 3 / 10 ||
               (std::ranges::none_of(areas, isInside) &&
                (MeetsText(drawing, shapes, resolution) || std::ranges::any_of(scribbles, isScribble) ||
                 !IsDrawn(Cut(binary, drawing).get(), resolution)));
    });
    return drawings;
}

}  // namespace Recognition
