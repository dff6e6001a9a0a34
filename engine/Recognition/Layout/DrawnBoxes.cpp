#include "Recognition/Layout/DrawnBoxes.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <numeric>

namespace Recognition {

namespace {

using CRects = VObj::CArray<VObj::CRect>;

VObj::CRect JoinAll(const CRects& rects) {
    return std::accumulate(rects.begin(), rects.end(), rects.front(), Joined);
}

/// A box once, also where it has both a frame and a ground.
CRects FindBoxes(const VObj::CArray<CDrawnPart>& parts, int32_t resolution) {
    CRects boxes;
    for (const CDrawnPart& part : parts) {
        const auto isSame = [&](const VObj::CRect& box) {
            return CoversMost(box, part.place) && CoversMost(part.place, box);
        };
        if (!part.isTable && std::min(Width(part.place), Height(part.place)) > resolution / 10 &&
            std::ranges::none_of(boxes, isSame)) {
            boxes.push_back(part.place);
        }
    }
    return boxes;
}

/// How many different ones there are.
std::ptrdiff_t CountLevels(const CRects& boxes, int32_t VObj::CRect::*edge, int32_t same) {
    VObj::CArray<int32_t> levels;
    std::ranges::transform(boxes, std::back_inserter(levels), edge);
    std::ranges::sort(levels);
    std::ptrdiff_t count = 1;
    for (std::size_t i = 1; i < levels.size(); ++i) {
        count += levels[i] - levels[i - 1] > same ? 1 : 0;
    }
    return count;
}

/// Seats hold no more than a name and a number each, and nothing is written between them but the name of an aisle.
bool AreSeats(const CRects& boxes, const CRects& rows, int32_t same) {
    constexpr std::ptrdiff_t fewest = 3;
    if (std::ssize(boxes) < fewest * fewest || CountLevels(boxes, &VObj::CRect::top, same) < fewest ||
        CountLevels(boxes, &VObj::CRect::left, same) < fewest) {
        return false;
    }
    const VObj::CRect whole = JoinAll(boxes);
    std::ptrdiff_t inside = 0;
    std::ptrdiff_t between = 0;
    for (const VObj::CRect& row : rows) {
        const bool isInBox = std::ranges::any_of(boxes, [&](const VObj::CRect& box) { return CoversMost(box, row); });
        inside += isInBox ? 1 : 0;
        between += !isInBox && CoversMost(whole, row) ? 1 : 0;
    }
    return inside <= 2 * std::ssize(boxes) && between * 4 <= std::ssize(boxes);
}

/// Bars are higher than wide, and stand on one foot, which is longer than they are by half the room between them. Where
/// there is more room, the next chart begins.
CRects FindBars(CRects boxes, int32_t same) {
    constexpr std::ptrdiff_t fewest = 3;
    CRects found;
    std::erase_if(boxes, [](const VObj::CRect& box) { return Height(box) < 2 * Width(box); });
    std::ranges::sort(boxes, {}, &VObj::CRect::left);
    for (auto begin = boxes.begin(), end = begin; begin != boxes.end(); begin = end) {
        int32_t widest = 3 * Width(*begin);
        for (end = begin + 1; end != boxes.end(); ++end) {
            const int32_t room = end->left - (end - 1)->right;
            if (std::abs(end->bottom - begin->bottom) > same || room <= 0 || room > widest) {
                break;
            }
            widest = std::min(widest, 2 * room + Width(*begin));
        }
        if (end - begin >= fewest) {
            found.push_back(Widened(JoinAll(CRects(begin, end)), (widest - Width(*begin)) / 4, 0));
        }
    }
    return found;
}

/// With the desk and the board in front of the seats, and the door beside them: what is drawn no farther away than a
/// seat is long, and holds one text at most.
VObj::CRect WithPartsAround(VObj::CRect whole, const VObj::CRect& seat, const VObj::CArray<CDrawnPart>& parts,
                            const CRects& rows) {
    for (VObj::CRect before; before != whole;) {
        before = whole;
        for (const CDrawnPart& part : parts) {
            const bool isRule = Width(part.place) > 20 * Height(part.place);
            if (!part.isTable && !isRule && Width(part.place) < Width(whole) &&
                !Common(Widened(whole, Width(seat), Height(seat)), part.place).IsEmpty() &&
                std::ranges::count_if(rows, [&](const VObj::CRect& row) { return CoversMost(part.place, row); }) <= 1) {
                whole = Joined(whole, part.place);
            }
        }
    }
    return whole;
}

}  // namespace

CRects FindRowsOfBoxes(const VObj::CArray<CDrawnPart>& parts, const CRects& rows, int32_t resolution) {
    const int32_t same = resolution / 30;
    CRects left = FindBoxes(parts, resolution);
    CRects found;
    while (!left.empty()) {
        const VObj::CRect first = left.front();
        const auto others = std::ranges::partition(left, [&](const VObj::CRect& box) {
            return std::abs(Width(box) - Width(first)) <= same && std::abs(Height(box) - Height(first)) <= same;
        });
        const CRects alike(left.begin(), others.begin());
        left.erase(left.begin(), others.begin());
        if (AreSeats(alike, rows, same)) {
            found.push_back(WithPartsAround(JoinAll(alike), first, parts, rows));
        } else {
            std::ranges::copy(FindBars(alike, same), std::back_inserter(found));
        }
    }
    return found;
}

}  // namespace Recognition
