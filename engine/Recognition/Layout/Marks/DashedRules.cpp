#include "Recognition/Layout/Marks/DashedRules.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

/// Those of a line, as far as it was followed.
struct CDashes {
    VObj::CRect last;
    VObj::CRect all;
    int32_t step = 0;
    std::size_t count = 1;
};

/// Lengthens a row by the sign on it that tells to cut there, maybe in pieces, whose place it answers; letters stand
/// above the dots between them.
VObj::CRect TakeScissors(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution, VObj::CRect& row) {
    constexpr int32_t mostPieces = 3;
    VObj::CRect sign;
    int32_t count = 0;
    for (const VObj::CRect& shape : shapes) {
        const bool isBeside = (shape.right <= row.left && shape.right > row.left - resolution / 4) ||
                              (shape.left >= row.right && shape.left < row.right + resolution / 4);
        if (isBeside && shape.top < row.top && shape.bottom > row.bottom) {
            const int32_t aside = std::abs(MiddleOf(shape).y - MiddleOf(row).y);
            if (Height(shape) > resolution / 4 || aside * 4 > Height(shape) || ++count > mostPieces) {
                return {};
            }
            sign = count == 1 ? shape : Joined(sign, shape);
        }
    }
    if (count > 0) {
        row.left = std::min(row.left, sign.left);
        row.right = std::max(row.right, sign.right);
    }
    return sign;
}

}  // namespace

CDashedRules FindDashedRules(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr std::size_t fewest = 12;
    constexpr std::size_t most = 4'000;  // more are a pattern
    const int32_t thickest = resolution / 40;
    VObj::CArray<VObj::CRect> dashes;
    std::ranges::copy_if(shapes, std::back_inserter(dashes), [&](const VObj::CRect& shape) {
        return Height(shape) <= thickest && Height(shape) > 1 && Width(shape) + 1 >= Height(shape) &&
               Width(shape) <= resolution / 8;
    });
    if (dashes.size() < fewest || dashes.size() > most) {
        return {};
    }
    std::ranges::sort(dashes, {}, &VObj::CRect::left);
    VObj::CArray<CDashes> rows;
    for (const VObj::CRect& dash : dashes) {
        const auto goesOn = [&](const CDashes& row) {
            const int32_t step = dash.left - row.last.left;
            const int32_t tolerance = std::max(Width(row.last) / 4, 3);
            const bool isNext =
                step <= 3 * Width(row.last) + tolerance && (row.count == 1 || std::abs(step - row.step) <= tolerance);
            const bool isBehindGap = row.count >= fewest && step < resolution / 2;  // what touches a dash hides it
            return std::abs(dash.top - row.last.top) <= 2 && std::abs(Width(dash) - Width(row.last)) <= tolerance &&
                   step > Width(row.last) && (isNext || isBehindGap);
        };
        const auto row = std::ranges::find_if(rows, goesOn);
        if (row != rows.end()) {
            const int32_t step = row->count < fewest ? dash.left - row->last.left : row->step;
            *row = {dash, Joined(row->all, dash), step, row->count + 1};
        } else {
            rows.push_back({dash, dash});
        }
    }
    CDashedRules rules;
    std::erase_if(rows, [](const CDashes& row) { return row.count < fewest; });
    for (CDashes& row : rows) {
        const VObj::CRect scissors = TakeScissors(shapes, resolution, row.all);
        const VObj::CRect line = Widened(row.all, resolution / 4, 0);
        // Dots that lead from a text to a number may stand a little lower than the feet of both.
        const VObj::CRect before{line.left, row.all.top - 2 * thickest, row.all.left, line.bottom};
        const VObj::CRect behind{row.all.right, before.top, line.right, line.bottom};
        const auto isText = [&](const VObj::CRect& shape) {
            return Height(shape) > 2 * thickest && !CoversMost(scissors, shape) &&
                   (!Common(line, shape).IsEmpty() || !Common(before, shape).IsEmpty() ||
                    !Common(behind, shape).IsEmpty());
        };
        if (Width(row.all) > 2 * resolution && std::ranges::none_of(shapes, isText)) {
            rules.lines.push_back(row.all);
            if (!scissors.IsEmpty()) {
                rules.signs.push_back(scissors);
            }
        }
    }
    return rules;
}

}  // namespace Recognition
