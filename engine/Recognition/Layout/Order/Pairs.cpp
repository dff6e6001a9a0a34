#include "Recognition/Layout/Order/Pairs.h"

#include <algorithm>
#include <functional>
#include <span>

namespace Recognition {

namespace {

/// Whether a line holds a pair like another one: its second part stands in the same column. It may be one piece
/// already.
bool HoldsPairLike(const CRow& line, const CRow& pair) {
    const auto areClose = [&](int32_t edge, int32_t other) { return AreFlush(edge, other, pair[0].size); };
    const CPiece& last = line.back().words.empty() ? line.back() : line.back().words.back();
    if (line.size() > 2 || (line.size() == 1 && line.front().words.empty())) {
        return false;
    }
    return (IsNumber(last) && IsNumber(pair[1]) && areClose(last.rect.right, pair[1].rect.right)) ||
           (line.size() == 1 && areClose(line.front().rect.left, pair[0].rect.left) &&
            std::ranges::adjacent_find(line.front().words, [&](const CPiece& word, const CPiece& next) {
                return RoomBetween(word, next) >= WideRoom && areClose(next.rect.left, pair[1].rect.left);
            }) != line.front().words.end());
}

/// Whether the rows next to some are farther away than these are from each other, or hold other columns.
bool StandApart(const VObj::CArray<CRow>& rows, std::size_t begin, std::size_t end) {
    double step = 0;
    for (std::size_t i = begin + 1; i < end; ++i) {
        step = std::max(step, GetStep(rows[i - 1], rows[i]));
    }
    const auto goesOn = [&](const CRow& other, double distance) {
        return distance <= 1.2 * step && std::ranges::any_of(other, [&](const CPiece& piece) {
                   return std::ranges::any_of(rows[begin], [&](const CPiece& each) {
                       return AreFlush(piece.rect.left, each.rect.left, each.size);
                   });
               });
    };
    return (begin == 0 || !goesOn(rows[begin - 1], GetStep(rows[begin - 1], rows[begin]))) &&
           (end == rows.size() || !goesOn(rows[end], GetStep(rows[end - 1], rows[end])));
}

/// Whether the second part of a line belongs to the first one, as the years of a job do: it stands alone, and what
/// follows below the first part is written after it.
bool EndsLine(const VObj::CArray<CRow>& rows, std::size_t index) {
    const CPiece& begin = rows[index][0];
    const CPiece& end = rows[index][1];
    const CPiece* next = nullptr;
    for (const CRow& row : rows) {
        for (const CPiece& piece : row) {
            const double step = piece.baseline - end.baseline;
            if (&row != &rows[index] && piece.rect.right > end.rect.left && std::abs(step) < 2 * end.size) {
                return false;
            }
            const bool isBelow = step > SameLine * begin.size && piece.rect.left < begin.rect.right;
            next = next == nullptr && isBelow ? &piece : next;
        }
    }
    return next != nullptr && begin.order < end.order && end.order < next->order &&
           next->baseline - begin.baseline < 2.5 * begin.size && std::abs(begin.size - end.size) < 0.1 * begin.size;
}

/// Whether these are lines of a page's columns: between the two parts of each row, others are written that stand
/// elsewhere.
bool AreOfColumns(const VObj::CArray<CRow>& rows, std::size_t begin, std::size_t end) {
    const auto isWrittenBetween = [&](const CRow& row, const CRow& other) {
        const auto& [first, last] = std::minmax(row[0].order, row[1].order);
        return std::ranges::any_of(other,
                                   [&](const CPiece& piece) { return piece.order > first && piece.order < last; });
    };
    const auto own = rows.begin() + static_cast<std::ptrdiff_t>(begin);
    const auto next = rows.begin() + static_cast<std::ptrdiff_t>(end);
    return std::all_of(own, next, [&](const CRow& row) {
        const auto isBetween = [&](const CRow& other) { return isWrittenBetween(row, other); };
        return std::any_of(rows.begin(), own, isBetween) || std::any_of(next, rows.end(), isBetween);
    });
}

/// Whether what stands side by side in some rows belongs together: a name and its value. Otherwise they are only the
/// lines that two texts have beside each other.
bool ArePairs(const VObj::CArray<CRow>& rows, std::size_t begin, std::size_t end) {
    const std::span run = std::span(rows).subspan(begin, end - begin);
    const auto beginsItem = [](const CPiece& piece) {
        return piece.words.size() > 1 ? IsItemMark(piece.words.front()) : piece.beginsItem;
    };
    const auto areItems = [&](const CRow& row) { return std::ranges::all_of(row, beginsItem); };
    const auto isBeyondColumn = [](const CRow& row) { return row[1].isBeyondColumn; };
    if (AreOfColumns(rows, begin, end) || std::ranges::any_of(run, isBeyondColumn) ||
        std::ranges::count_if(run, areItems) * 2 > std::ssize(run)) {  // two lists, with their titles
        return false;
    }
    const auto isByTurns = [](const CRow& row, const CRow& next) {
        return row[0].order < row[1].order && row[1].order < next[0].order && next[0].order < next[1].order;
    };
    if (run.size() > 1 && std::ranges::adjacent_find(run, std::not_fn(isByTurns)) == run.end()) {
        return true;
    }
    if (run.size() == 1 && EndsLine(rows, begin)) {
        return true;
    }
    // On a menu there may be a line between them.
    const auto isBeside = [&](const CRow& other) {
        return std::abs(GetStep(run.front(), other)) < 5 * run.front().front().size &&
               HoldsPairLike(other, run.front());
    };
    const bool areBesidePairs =
        std::any_of(rows.begin(), rows.begin() + static_cast<std::ptrdiff_t>(begin), isBeside) ||
        std::any_of(rows.begin() + static_cast<std::ptrdiff_t>(end), rows.end(), isBeside);
    // Both sides of two addresses have numbers. Two long lines are those of two texts, whatever these hold.
    const auto isPair = [](const CRow& row) {
        return (row[0].letterCount < LongLine || row[1].letterCount < LongLine) &&
               ((row[0].isLabel && !row[1].isLabel) || (row[1].digitCount > 0 && row[0].digitCount == 0) ||
                (IsNumber(row[1]) && !IsNumber(row[0])));
    };
    return ((run.size() > 1 && StandApart(rows, begin, end)) || areBesidePairs) &&
           std::ranges::count_if(run, isPair) * 2 >= std::ssize(run);
}

/// Whether a text of a column between them stands a little higher or lower than both parts of a row.
bool IsCrossed(const CRow& row, const CPieces& pieces) {
    const int32_t middle = (row[0].rect.top + row[0].rect.bottom) / 2;
    return std::ranges::any_of(pieces, [&](const CPiece& piece) {
        return IsText(piece) && piece.rect.top < middle && piece.rect.bottom > middle &&
               piece.rect.left > row[0].rect.right && piece.rect.right < row[1].rect.left;
    });
}

}  // namespace

void JoinPairs(CPieces& pieces) {
    const VObj::CArray<CRow> rows = FindRowsOfTexts(pieces);
    for (std::size_t begin = 0, end = 0; begin < rows.size(); begin = end) {
        end = begin + 1;
        if (rows[begin].size() != 2) {
            continue;
        }
        const bool areOfColumns = AreOfColumns(rows, begin, end);
        while (end < rows.size() && rows[end].size() == 2 &&
               GetStep(rows[end - 1], rows[end]) < 2.5 * rows[end][0].size &&
               AreOfColumns(rows, end, end + 1) == areOfColumns) {
            ++end;
        }
        const auto isCrossed = [&](const CRow& row) { return IsCrossed(row, pieces); };
        if (!ArePairs(rows, begin, end) || std::any_of(rows.begin() + static_cast<std::ptrdiff_t>(begin),
                                                       rows.begin() + static_cast<std::ptrdiff_t>(end), isCrossed)) {
            continue;
        }
        for (std::size_t i = begin; i < end; ++i) {
            const auto find = [&](const CPiece& piece) {
                return std::ranges::find_if(
                    pieces, [&](const CPiece& each) { return IsText(each) && each.rect == piece.rect; });
            };
            Join(*find(rows[i][0]), rows[i][1]);
            pieces.erase(find(rows[i][1]));
        }
    }
}

}  // namespace Recognition
