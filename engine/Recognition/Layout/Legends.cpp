#include "Recognition/Layout/LayoutFinder.h"
#include "Recognition/Layout/Pictures.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <iterator>

/// What tells the colours of charts, and stands apart from them.
namespace Recognition {

/// The squares that tell the colours of a chart. Unlike the marks of a list they differ.
static VObj::CArray<VObj::CRect> FindKeys(PIX* gray, const VObj::CRect& chart, int32_t resolution) {
    const int32_t least = std::max(resolution / 16, 2);
    const int32_t same = resolution / 50;
    const VObj::CRect room = Common(Widened(chart, std::max(resolution, Width(chart)), resolution / 3), BoundsOf(gray));
    const CPix around = Cut(gray, room);
    const CPix tinted = Checked(pixThresholdToBinary(around.get(), MeasurePaper(gray) * 94 / 100));
    VObj::CArray<VObj::CRect> keys = FindShapes(Checked(pixOpenBrick(nullptr, tinted.get(), least, least)).get());
    std::ranges::transform(keys, keys.begin(), [&](const VObj::CRect& key) { return Moved(key, room.left, room.top); });
    std::erase_if(keys, [&](const VObj::CRect& key) {
        const auto [smaller, larger] = std::minmax({Width(key), Height(key)});
        return larger > resolution / 4 || larger > 2 * smaller || !Common(chart, key).IsEmpty();
    });
    VObj::CArray<l_float32> levels;  // of the keys
    std::ranges::transform(keys, std::back_inserter(levels), [&](const VObj::CRect& key) {
        l_float32 level = 0;
        const CPix inside = Cut(gray, Widened(key, -Width(key) / 4, -Height(key) / 4));
        return inside && pixGetAverageMasked(inside.get(), nullptr, 0, 0, 1, L_MEAN_ABSVAL, &level) == 0 ? level : 0;
    });
    const auto levelOf = [&](const VObj::CRect& key) { return levels[static_cast<std::size_t>(&key - keys.data())]; };
    VObj::CArray<VObj::CRect> found;
    std::ranges::copy_if(keys, std::back_inserter(found), [&](const VObj::CRect& key) {
        return std::ranges::any_of(keys, [&](const VObj::CRect& other) {
            return std::abs(Width(key) - Width(other)) < same && std::abs(Height(key) - Height(other)) < same &&
                   (std::abs(key.left - other.left) < same || std::abs(key.top - other.top) < same) &&
                   std::abs(levelOf(key) - levelOf(other)) > 5;
        });
    });
    return found;
}

/// The chart with the squares that tell its colours, and with what they mean.
VObj::CRect CLayoutFinder::WithLegend(const VObj::CRect& chart) const {
    const int32_t resolution = straight.resolution;
    const VObj::CArray<VObj::CRect> keys = FindKeys(straight.pix.gray.get(), chart, resolution);
    if (keys.empty()) {
        return chart;
    }
    VObj::CArray<VObj::CRect> letters = shapes;
    std::erase_if(letters, [&](const VObj::CRect& letter) {
        return Height(letter) < LeastLetterHeight(resolution) || Height(letter) > resolution / 4 ||
               !Common(chart, letter).IsEmpty();
    });
    const VObj::CArray<CShapeRow> rows = FindRows(letters);
    VObj::CRect legend;
    for (const VObj::CRect& key : keys) {
        const auto isName = [&](const CShapeRow& row) {
            return !Common(row.rect, {key.left, key.top, key.right + resolution / 5, key.bottom}).IsEmpty() &&
                   Width(row.rect) < std::max(2 * resolution, Width(chart));
        };
        const auto name = std::ranges::find_if(rows, isName);
        if (name != rows.end()) {
            legend = Joined(legend.IsEmpty() ? key : legend, Joined(key, name->rect));
        }
    }
    if (legend.IsEmpty()) {
        return chart;
    }
    const VObj::CRect whole = Joined(chart, legend);
    const auto isBetween = [&](const VObj::CRect& letter) {
        return CoversMost(whole, letter) && !CoversMost(legend, letter);
    };
    return std::ranges::any_of(letters, isBetween) ? chart : whole;
}

/// Photos have none, nor paper at their edges.
void CLayoutFinder::AddLegends(const VObj::CRect& part) {
    if (std::ranges::find(solids, CSolid::EKind::Picture, &CSolid::kind) == solids.end()) {
        return;
    }
    PIX* const gray = straight.pix.gray.get();
    const int32_t paper = MeasurePaper(gray) * 9 / 10;
    for (std::size_t i = 0; i < solids.size(); ++i) {
        const VObj::CRect place = solids[i].place;
        const CPix picture = solids[i].kind == CSolid::EKind::Picture ? Cut(gray, place) : nullptr;
        if (picture == nullptr || std::min(Width(place), Height(place)) < straight.resolution / 2) {
            continue;
        }
        const CPix tinted = Checked(pixThresholdToBinary(picture.get(), paper));
        const int32_t corner = std::min(Width(place), Height(place)) / 20;
        int32_t paperCorners = 0;
        for (const int32_t x : {0, Width(place) - corner}) {
            for (const int32_t y : {0, Height(place) - corner}) {
                const CPix cut = Cut(tinted.get(), {x, y, x + corner, y + corner});
                paperCorners += GetBlackShare(cut.get()) < 0.5f ? 1 : 0;
            }
        }
        if (paperCorners >= 3) {                            // a bar may fill one
            const int32_t edge = straight.resolution / 60;  // soft edges would be cut
            const VObj::CRect whole = Common(Widened(WithLegend(place), edge, edge), part);
            std::erase_if(solids, [&](const CSolid& solid) {
                return solid.place != place && solid.kind != CSolid::EKind::Excluded && CoversMost(whole, solid.place);
            });
            const auto chart = std::ranges::find(solids, place, &CSolid::place);
            chart->place = whole;
            i = static_cast<std::size_t>(chart - solids.begin());  // others before it may have gone
        }
    }
}

}  // namespace Recognition
