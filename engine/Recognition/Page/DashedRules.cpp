#include "Recognition/Page/DashedRules.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

/// Dashes that follow each other, from left to right.
struct CDashes {
    VObj::CRect last;
    VObj::CRect all;
    /// Without the gaps.
    int32_t length = 0;
    std::size_t count = 1;

    /// As scattered specks are not.
    bool AreClose() const { return length * 5 > 2 * Width(all); }
};

/// Lengthens a row by the sign on it that tells to cut there, maybe in pieces, whose place it answers; letters stand
/// above the dots between them.
VObj::CRect TakeScissors(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution, VObj::CRect& row) {
    constexpr int32_t mostPieces = 3;
    VObj::CRect sign;
    int32_t count = 0;
    for (const VObj::CRect& shape : shapes) {
        const bool isOn = shape.right > row.left - resolution / 4 && shape.left < row.right + resolution / 4;
        if (isOn && shape.top < row.top && shape.bottom > row.bottom) {
            const int32_t aside = std::abs(MiddleOf(shape).y - MiddleOf(row).y);
            const bool isLine = Width(shape) > 4 * Height(shape);  // of underlined words before a row of dots
            if (isLine || Height(shape) > resolution / 4 || aside * 4 > Height(shape) || ++count > mostPieces) {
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

/// All rows of dashes or dots.
VObj::CArray<CDashes> FindDashes(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr std::size_t fewest = 7;
    constexpr std::size_t most = 4'000;  // more are a pattern
    const int32_t thickest = resolution / 40;
    const int32_t thickestOfFrame = resolution / 25;  // as thick as small letters, but longer
    const int32_t widest = resolution / 8;
    VObj::CArray<VObj::CRect> dashes;
    std::ranges::copy_if(shapes, std::back_inserter(dashes), [&](const VObj::CRect& shape) {
        const bool isDash = Height(shape) <= thickest
                                ? Width(shape) + 1 >= Height(shape)
                                : Height(shape) <= thickestOfFrame && 2 * Width(shape) > 3 * Height(shape);
        return isDash && Area(shape) > 2 && Width(shape) <= 2 * widest;
    });
    if (dashes.size() < fewest || dashes.size() > most) {
        return {};
    }
    std::ranges::sort(dashes, {}, &VObj::CRect::left);
    VObj::CArray<CDashes> rows;
    for (const VObj::CRect& dash : dashes) {
        const auto row = std::ranges::find_if(rows, [&](const CDashes& each) {
            const int32_t gap = dash.left - each.last.right;
            return std::abs(dash.top - each.last.top) <= 2 && gap > 0 && gap <= resolution / 3;
        });
        if (row != rows.end()) {
            *row = {dash, Joined(row->all, dash), row->length + Width(dash), row->count + 1};
        } else {
            rows.push_back({dash, dash, Width(dash)});
        }
    }
    std::erase_if(rows, [](const CDashes& row) { return row.count < fewest || row.length * 5 < Width(row.all); });
    return rows;
}

/// Whether the row goes on right beside a letter, as beside the tail of a "g" in the line above.
bool ReachesIn(const VObj::CRect& letter, const CDashes& row, const VObj::CArray<VObj::CRect>& shapes) {
    const int32_t near = 2 * (Width(row.all) - row.length) / static_cast<int32_t>(row.count);
    const auto hasDash = [&](int32_t left, int32_t right) {
        const VObj::CRect beside{left, row.all.top, right, row.all.bottom};
        return std::ranges::any_of(shapes, [&](const VObj::CRect& shape) {
            return row.all.IncludesRect(shape) && !Common(beside, shape).IsEmpty();
        });
    };
    return hasDash(letter.left - near, letter.left) && hasDash(letter.right, letter.right + near);
}

/// Whether a shape at the end of a row is the round corner of a frame, whose side goes on with the next dash, or a dash
/// that is bent a little there.
bool IsCorner(const VObj::CRect& shape, const VObj::CRect& row, const VObj::CArray<VObj::CRect>& shapes,
              int32_t resolution) {
    const int32_t thickness = resolution / 25;
    const bool goesDown = std::abs(shape.top - row.top) * 2 <= thickness;
    const bool goesUp = std::abs(shape.bottom - row.bottom) * 2 <= thickness;
    if (goesDown == goesUp || Height(shape) > resolution / 10) {
        return goesDown && Height(shape) <= thickness;
    }
    const bool isLeft = shape.left < row.left;
    const int32_t x = isLeft ? shape.left : shape.right;
    const VObj::CRect beside{x - thickness, goesDown ? shape.bottom : shape.top - 2 * thickness, x + thickness,
                             goesDown ? shape.bottom + 2 * thickness : shape.top};
    return std::ranges::any_of(shapes, [&](const VObj::CRect& dash) {
        return !Common(beside, dash).IsEmpty() && Width(dash) <= thickness && 2 * Height(dash) > 3 * Width(dash);
    });
}

/// Those above a sum are short, but slim letters may stand below each other, too.
CDashedRules FindRules(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution, bool areLevel) {
    if (shapes.empty()) {
        return {};
    }
    const int32_t thickest = resolution / 40;
    constexpr std::size_t many = 12;
    const int32_t width = Width(FrameOf(shapes));
    const auto isLong = [&](const CDashes& row) {  // on a small page, as a receipt, half of it is enough
        const bool mayBeShort = areLevel && row.AreClose();
        return (mayBeShort || row.count >= many) &&
               Width(row.all) > std::min(2 * resolution, width / (mayBeShort ? 4 : 2));
    };
    CDashedRules rules;
    for (CDashes& row : FindDashes(shapes, resolution)) {
        const VObj::CRect scissors = TakeScissors(shapes, resolution, row.all);
        const VObj::CRect line = Widened(row.all, resolution / 4, 0);
        // Dots that lead from a text to a number may stand a little lower than the feet of both.
        const bool areDots = row.length < 2 * Height(row.all) * static_cast<int32_t>(row.count);
        const int32_t lower = areDots ? 2 * thickest : 0;
        const VObj::CRect before{line.left, row.all.top - lower, row.all.left, line.bottom};
        const VObj::CRect behind{row.all.right, before.top, line.right, line.bottom};
        const auto isText = [&](const VObj::CRect& shape) {
            const bool isLetter =
                Height(shape) > 2 * thickest && Height(shape) < std::min(resolution, 20 * Width(shape));
            return isLetter && !CoversMost(scissors, shape) &&
                   (!Common(line, shape).IsEmpty() || !Common(before, shape).IsEmpty() ||
                    !Common(behind, shape).IsEmpty()) &&
                   !(shape.top < row.all.top && ReachesIn(shape, row, shapes)) &&
                   !IsCorner(shape, row.all, shapes, resolution);
        };
        if (isLong(row) && std::ranges::none_of(shapes, isText)) {
            std::ranges::copy_if(shapes, std::back_inserter(rules.signs), [&](const VObj::CRect& shape) {
                return !Common(line, shape).IsEmpty() && !row.all.IncludesRect(shape) &&
                       IsCorner(shape, row.all, shapes, resolution);
            });
            rules.lines.push_back(row.all);
            if (!scissors.IsEmpty()) {
                rules.signs.push_back(scissors);
            }
        }
    }
    return rules;
}

}  // namespace

CDashedRules FindDashedRules(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    return FindRules(shapes, resolution, true);
}

CDashedRules FindUprightDashedRules(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    const auto turn = [](VObj::CArray<VObj::CRect> rects) {
        std::ranges::transform(rects, rects.begin(), [](const VObj::CRect& rect) {
            return VObj::CRect{rect.top, rect.left, rect.bottom, rect.right};
        });
        return rects;
    };
    CDashedRules turned = FindRules(turn(shapes), resolution, false);
    CDashedRules rules{turn(std::move(turned.lines)), turn(std::move(turned.signs))};
    std::erase_if(rules.lines, [&](const VObj::CRect& line) {  // slim letters below each other, in a list of like words
        constexpr std::ptrdiff_t few = 3;
        const VObj::CRect around = Widened(line, resolution / 15, 0);
        return std::ranges::count_if(shapes, [&](const VObj::CRect& shape) {
                   return !CoversMost(line, shape) && !Common(around, shape).IsEmpty();
               }) > few;
    });
    return rules;
}

VObj::CArray<VObj::CRect> FindDashedBoxes(const VObj::CArray<VObj::CRect>& shapes,
                                          const VObj::CArray<VObj::CRect>& rules, int32_t resolution) {
    const int32_t near = resolution / 40;
    VObj::CArray<VObj::CRect> atSides;
    const auto isSide = [&](const VObj::CRect& side) {
        int32_t dashed = 0;
        for (const VObj::CRect& shape : atSides) {
            if (!Common(side, shape).IsEmpty()) {
                dashed += side.IncludesRect(shape) ? Height(shape) : -Height(side);
            }
        }
        return 3 * dashed > Height(side);
    };
    VObj::CArray<VObj::CRect> boxes;
    for (const VObj::CRect& top : rules) {
        const VObj::CRect left{top.left - near, top.bottom, top.left + near, INT32_MAX};
        const VObj::CRect right{top.right - near, top.bottom, top.right + near, INT32_MAX};
        atSides.clear();
        std::ranges::copy_if(shapes, std::back_inserter(atSides), [&](const VObj::CRect& shape) {
            return !Common(left, shape).IsEmpty() || !Common(right, shape).IsEmpty();
        });
        for (const VObj::CRect& bottom : rules) {
            if (bottom.top > top.bottom && std::abs(top.left - bottom.left) < near &&
                std::abs(top.right - bottom.right) < near) {
                if (isSide({left.left, left.top, left.right, bottom.top}) &&
                    isSide({right.left, right.top, right.right, bottom.top})) {
                    boxes.push_back({left.left, top.bottom, right.right, bottom.top});
                }
            }
        }
    }
    return boxes;
}

}  // namespace Recognition
