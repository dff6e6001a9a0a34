#include "Recognition/Layout/ListMarks.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace Recognition {

namespace {

struct CItem {
    CListMark mark;
    double size = 0;
    double baseline = 0;
};

/// What stands alone before a line: narrow, and apart from it and from whatever is further left.
VObj::COptional<CItem> FindItem(const CPiece& line, const VObj::CArray<VObj::CRect>& shapes) {
    constexpr double widest = 1.9;
    constexpr double mostRoom = 4;
    constexpr double leastRoom = 0.35;
    VObj::CArray<VObj::CRect> before;
    std::ranges::copy_if(shapes, std::back_inserter(before), [&](const VObj::CRect& shape) {
        const int32_t middle = (shape.top + shape.bottom) / 2;
        return middle > line.baseline - line.size && middle < line.baseline + 0.2 * line.size &&
               shape.left < line.rect.left && shape.right > line.rect.left - (mostRoom + widest + 1) * line.size;
    });
    std::ranges::sort(before, std::greater(), &VObj::CRect::right);
    VObj::CRect mark;
    for (const VObj::CRect& shape : before) {
        const int32_t room = (mark.IsEmpty() ? line.rect.left : mark.left) - shape.right;
        if (mark.IsEmpty() ? room < leastRoom * line.size || room > mostRoom * line.size
                           : room > leastRoom * line.size && room < line.size) {
            return std::nullopt;
        }
        if (!mark.IsEmpty() && room >= line.size) {
            break;
        }
        mark = mark.IsEmpty() ? shape : Joined(mark, shape);
    }
    if (mark.IsEmpty() || Width(mark) > widest * line.size || Height(mark) > 1.1 * line.size) {
        return std::nullopt;
    }
    return CItem{{mark, line.rect}, line.size, line.baseline};
}

/// Whether two items may be of one list: their marks begin or end together, and so do their texts begin.
bool AreAlike(const CItem& one, const CItem& other) {
    constexpr double mostLines = 12;
    const auto areClose = [&](int32_t a, int32_t b) { return std::abs(a - b) < 0.3 * one.size; };
    return std::abs(one.baseline - other.baseline) < mostLines * one.size &&
           std::abs(one.size - other.size) < 0.2 * one.size && areClose(one.mark.text.left, other.mark.text.left) &&
           (areClose(one.mark.rect.left, other.mark.rect.left) || areClose(one.mark.rect.right, other.mark.rect.right));
}

/// Tells of each item whether it is rather a part of a table's row: its cells may be as narrow, but there are others
/// beside them.
VObj::CArray<char> FindRowsAmong(const VObj::CArray<CItem>& items, const CPieces& lines) {
    CPieces others = lines;
    std::erase_if(others, [&](const CPiece& line) {
        return std::ranges::any_of(items, [&](const CItem& item) {
            return std::abs(item.mark.text.left - line.rect.left) < 0.3 * item.size ||
                   !Common(item.mark.rect, line.rect).IsEmpty();
        });
    });
    VObj::CArray<char> areRows;
    for (const CItem& item : items) {
        const auto isCell = [&](const CItem& other) {
            return !Common(other.mark.text, item.mark.rect).IsEmpty() ||
                   !Common(other.mark.rect, item.mark.text).IsEmpty();
        };
        const auto isBehind = [&](const CPiece& line) {
            return std::abs(line.baseline - item.baseline) < 0.4 * item.size && line.rect.left >= item.mark.text.right;
        };
        areRows.push_back(std::ranges::any_of(items, isCell) || std::ranges::any_of(others, isBehind) ? 1 : 0);
    }
    return areRows;
}

}  // namespace

VObj::CArray<CListMark> TakeListMarks(CPieces& lines, const VObj::CArray<VObj::CRect>& shapes) {
    constexpr int32_t fewest = 3;
    VObj::CArray<CItem> items;
    for (const CPiece& line : lines) {
        if (const VObj::COptional<CItem> item = line.letterCount > 1 ? FindItem(line, shapes) : std::nullopt) {
            items.push_back(*item);
        }
    }
    const VObj::CArray<char> areRows = FindRowsAmong(items, lines);
    VObj::CArray<CListMark> marks;
    for (const CItem& item : items) {
        int32_t count = 0;
        int32_t rowCount = 0;
        for (std::size_t i = 0; i < items.size(); ++i) {
            if (AreAlike(item, items[i])) {
                ++count;
                rowCount += areRows[i];
            }
        }
        if (count >= fewest && rowCount * 4 < count) {
            marks.push_back(item.mark);
        }
    }
    std::erase_if(lines, [&](const CPiece& line) {
        return std::ranges::any_of(marks, [&](const CListMark& mark) { return CoversMost(line.rect, mark.rect); });
    });
    return marks;
}

VObj::CArray<VObj::CRect> FindListsBeside(const VObj::CArray<CListMark>& marks, const CPieces& lines) {
    struct CList {
        VObj::CRect rect;
        /// Where its texts begin.
        int32_t left = 0;
    };
    VObj::CArray<CList> lists;
    for (const CPiece& line : lines) {  // from above to below
        const auto mark = std::ranges::find(marks, line.rect, &CListMark::text);
        const auto own = std::ranges::find_if(lists, [&](const CList& list) {
            const double most = mark != marks.end() ? 2.5 : 0.7;
            return std::abs(list.left - line.rect.left) < 0.3 * line.size &&
                   line.rect.top - list.rect.bottom < most * line.size;
        });
        const VObj::CRect rect = mark != marks.end() ? Joined(mark->rect, line.rect) : line.rect;
        if (own != lists.end()) {
            own->rect = Joined(own->rect, rect);
        } else if (mark != marks.end()) {
            lists.push_back({rect, line.rect.left});
        }
    }
    VObj::CArray<VObj::CRect> places;
    for (const CList& list : lists) {
        VObj::CRect place = list.rect;
        bool isBesideOther = false;
        for (const CList& other : lists) {
            if (other.rect.top < list.rect.bottom && other.rect.bottom > list.rect.top &&
                (other.rect.left >= list.rect.right || other.rect.right <= list.rect.left)) {
                place.top = std::min(place.top, other.rect.top);
                isBesideOther = true;
            }
        }
        if (isBesideOther) {
            places.push_back(Widened(place, 4, 4));
        }
    }
    return places;
}

}  // namespace Recognition
