#include "Recognition/Layout/Order/Columns.h"

#include <algorithm>
#include <array>
#include <set>

namespace Recognition {

namespace {

/// The frames of lines below each other may touch.
bool AreBeside(const CPiece& left, const CPiece& right) {
    const int32_t common = std::min(left.rect.bottom, right.rect.bottom) - std::max(left.rect.top, right.rect.top);
    return right.rect.left >= left.rect.right && common * 3 > std::min(Height(left.rect), Height(right.rect));
}

/// Whether texts stand at both sides of each piece, as they do where columns go round a picture with its legend.
VObj::CArray<bool> FindInsets(const CPieces& pieces) {
    VObj::CArray<bool> areInsets;
    for (const CPiece& piece : pieces) {
        const auto isBefore = [&](const CPiece& other) { return IsText(other) && AreBeside(other, piece); };
        const auto isBehind = [&](const CPiece& other) { return IsText(other) && AreBeside(piece, other); };
        areInsets.push_back(!piece.isRule && std::ranges::any_of(pieces, isBefore) &&
                            std::ranges::any_of(pieces, isBehind));
    }
    return areInsets;
}

/// What each piece takes of the width of its column. The legend right below a picture may reach out at its sides,
/// closer to the next column than texts do.
VObj::CArray<VObj::CInterval> FindWidths(const CPieces& pieces) {
    constexpr double close = 0.7;
    VObj::CArray<VObj::CInterval> widths;
    for (const CPiece& piece : pieces) {
        VObj::CInterval& width = widths.emplace_back(piece.rect.left, piece.rect.right);
        const auto isAbove = [&](const CPiece& other) {
            return other.thing && !other.isRule && AreAboveEachOther(other.rect, piece.rect) &&
                   std::abs(piece.rect.top - other.rect.bottom) < close * piece.size;
        };
        const auto picture = IsText(piece) ? std::ranges::find_if(pieces, isAbove) : pieces.end();
        if (picture != pieces.end()) {
            width = {std::max(width.begin, picture->rect.left), std::min(width.end, picture->rect.right)};
        }
    }
    return widths;
}

/// Free room between two columns.
struct CGap {
    /// The middles of what crosses it next.
    int32_t top = INT32_MIN;
    int32_t bottom = INT32_MAX;
    /// A place in it.
    int32_t x = 0;
    /// Where the left column ends.
    int32_t begin = INT32_MIN / 2;
    int32_t width = 0;
    /// The more stands at both sides, the greater.
    std::size_t count = 0;
};

bool Crosses(const CPiece& piece, int32_t x) {
    return piece.rect.left < x && piece.rect.right > x;
}

/// `insets` tells which pieces don't end the columns, though they reach into both.
CGap MeasureGap(const CPieces& pieces, const VObj::CArray<VObj::CInterval>& widths, const VObj::CArray<bool>& insets,
                int32_t x, int32_t y) {
    CGap gap;
    gap.x = x;
    for (const CPiece& piece : pieces) {
        if (Crosses(piece, x) && !insets[static_cast<std::size_t>(&piece - pieces.data())]) {
            const int32_t middle = MiddleOf(piece.rect).y;
            int32_t& edge = middle < y ? gap.top : gap.bottom;
            edge = middle < y ? std::max(edge, middle) : std::min(edge, middle);
        }
    }
    int32_t leftEnd = INT32_MIN / 2;
    int32_t rightBegin = INT32_MAX / 2;
    std::size_t leftCount = 0;
    std::size_t rightCount = 0;
    std::size_t insetCount = 0;
    int32_t insetLeft = INT32_MIN;
    int32_t insetRight = INT32_MAX;
    for (const CPiece& piece : pieces) {
        const bool isBetweenColumns = piece.isRule && Height(piece.rect) > Width(piece.rect);
        if (MiddleOf(piece.rect).y <= gap.top || MiddleOf(piece.rect).y >= gap.bottom || isBetweenColumns) {
            continue;
        }
        const VObj::CInterval& width = widths[static_cast<std::size_t>(&piece - pieces.data())];
        if (Crosses(piece, x)) {
            ++insetCount;
            insetLeft = std::max(insetLeft, piece.rect.left);
            insetRight = std::min(insetRight, piece.rect.right);
        } else if (piece.rect.right <= x) {
            gap.begin = std::max(gap.begin, piece.rect.right);
            leftEnd = std::max(leftEnd, width.end);
            leftCount += piece.isRule ? 0 : 1;
        } else {
            rightBegin = std::min(rightBegin, width.begin);
            rightCount += piece.isRule ? 0 : 1;
        }
    }
    const std::size_t both = std::min(leftCount, rightCount);
    const bool reachIntoBoth = insetLeft < gap.begin && insetRight > rightBegin;
    if (insetCount > 0 && (insetCount * 3 > both || !reachIntoBoth)) {  // cells, or a column of their own
        return MeasureGap(pieces, widths, VObj::CArray<bool>(pieces.size()), x, y);
    }
    gap.width = rightBegin - leftEnd;
    gap.count = both > 0 ? both * pieces.size() + leftCount + rightCount : 0;
    return gap;
}

CColumns DivideAt(const CGap& gap, const CPieces& pieces) {
    CColumns columns;
    for (const CPiece& piece : pieces) {
        const int32_t middle = MiddleOf(piece.rect).y;
        (middle <= gap.top                               ? columns.above
         : middle >= gap.bottom || Crosses(piece, gap.x) ? columns.below
         : piece.rect.right <= gap.begin                 ? columns.left
                                                         : columns.right)
            .push_back(piece);
    }
    return columns;
}

}  // namespace

VObj::COptional<CColumns> FindColumns(const CPieces& pieces, const std::function<bool(const CColumns&)>& isWanted) {
    const VObj::CArray<bool> insets = FindInsets(pieces);
    const VObj::CArray<VObj::CInterval> widths = FindWidths(pieces);
    CGap best;
    std::set<std::array<int32_t, 3>> refused;  // many texts have the same gap beside them, and the question takes long
    const auto isRefused = [&](const CGap& gap) {
        const std::array place{gap.top, gap.bottom, gap.begin};
        if (isWanted && !refused.contains(place) && !isWanted(DivideAt(gap, pieces))) {
            refused.insert(place);
        }
        return refused.contains(place);
    };
    for (const CPiece& one : pieces) {
        const auto leastRoom = [&](const CPiece& other) { return WideRoom * std::max(one.size, other.size); };
        const auto isNameOfLogo = [&](const CPiece& other) {  // and no column of its own
            return !IsText(one) && Height(one.rect) > 2 * Height(other.rect) &&
                   other.rect.left - one.rect.right < leastRoom(other);
        };
        const CPiece* next = nullptr;
        for (const CPiece& other : pieces) {
            if (!other.isRule && AreBeside(one, other) && !isNameOfLogo(other) &&
                (next == nullptr || other.rect.left < next->rect.left)) {
                next = &other;
            }
        }
        const double least = next != nullptr ? leastRoom(*next) : 0;
        if (one.isRule || next == nullptr || next->rect.left - one.rect.right < least) {
            continue;
        }
        const int32_t y = (std::max(one.rect.top, next->rect.top) + std::min(one.rect.bottom, next->rect.bottom)) / 2;
        int32_t begin = next->rect.left;  // lists are indented
        for (const CPiece& other : pieces) {
            begin = other.isRule || other.rect.left <= one.rect.right ? begin : std::min(begin, other.rect.left);
        }
        for (const int32_t x :
             {(one.rect.right + next->rect.left) / 2, one.rect.right + 1, next->rect.left - 1, begin - 1}) {
            const CGap gap = MeasureGap(pieces, widths, insets, x, y);
            if (gap.width >= least && gap.count > best.count && !isRefused(gap)) {
                best = gap;
            }
        }
    }
    return best.count > 0 ? VObj::COptional<CColumns>(DivideAt(best, pieces)) : std::nullopt;
}

}  // namespace Recognition
