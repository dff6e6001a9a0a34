#include "Recognition/Layout/Tables/TableHeads.h"

#include "Recognition/Layout/Order/WritingOrder.h"
#include "Recognition/Layout/Tables/WrittenTables.h"
#include "Recognition/Layout/Words/JoinedWords.h"

#include <algorithm>
#include <iterator>

namespace Recognition {

/// The parts of the line that stands as close above a table as texts stand to the lines of their cells.
static CPieces FindLineAbove(const CPieces& words, const VObj::CRect& table) {
    constexpr double closest = 1.3;
    CPieces near;
    std::ranges::copy_if(words, std::back_inserter(near), [&](const CPiece& word) {
        const double room = table.top - word.baseline;
        return IsText(word) && room >= -SameLine * word.size && room <= (closest + MostStep) * word.size &&
               AreAboveEachOther(word.rect, table);
    });
    const VObj::CArray<CRow> rows = FindRowsOfTexts(near);
    return rows.empty() || table.top - rows.back().front().baseline > closest * rows.back().front().size
               ? CPieces()
               : JoinWords(rows.back());
}

void AddHeadAbove(const CPieces& words, CTableGrid& grid) {
    const CPieces names = FindLineAbove(words, grid.GetRect());
    // The first column often has no name.
    const std::size_t columnCount = grid.columns.size() - 1;
    if (names.size() < 2 || names.size() > columnCount || names.size() + 1 < columnCount) {
        return;
    }
    std::size_t column = columnCount - names.size();
    VObj::CRect head = names.front().rect;
    for (const CPiece& name : names) {
        const auto tolerance = static_cast<int32_t>(0.3 * name.size);
        if (name.rect.left < grid.columns[column] - tolerance ||
            name.rect.right > grid.columns[column + 1] + tolerance) {
            return;
        }
        head = Joined(head, name.rect);
        ++column;
    }
    const int32_t top = std::max(head.top - 2, 0);
    if (top >= grid.rows.front()) {
        return;  // low signs on the table's edge
    }
    grid.rows.insert(grid.rows.begin(), top);
    grid.openHeadCount = 1;
    for (VObj::CRect& span : grid.spans) {
        span = Moved(span, 0, 1);
    }
}

void LeaveOutTitle(const VObj::CArray<VObj::CRect>& darkGrounds, CTableGrid& grid) {
    constexpr std::size_t fewest = 3;
    const VObj::CRect title{0, 0, static_cast<int32_t>(grid.columns.size()) - 1, 1};
    if (grid.rows.size() < fewest || std::ranges::find(grid.spans, title) == grid.spans.end()) {
        return;
    }
    const VObj::CRect place{grid.columns.front(), grid.rows[0], grid.columns.back(), grid.rows[1]};
    const auto isOwn = [&](const VObj::CRect& ground) {
        return CoversMost(ground, place) && CoversMost(place, ground);
    };
    if (std::ranges::none_of(darkGrounds, isOwn)) {
        return;
    }
    grid.rows.erase(grid.rows.begin());
    std::erase(grid.spans, title);
    for (VObj::CRect& span : grid.spans) {
        span = Moved(span, 0, -1);
    }
}

/// Whether these are a name, which doesn't stand in a table's first column, and a number in its last one.
static bool AreSum(const CPieces& texts, const CTableGrid& grid) {
    const auto last = grid.columns.end() - 2;
    const double tolerance = SameLine * texts.back().size;
    return texts.size() == 2 && texts[0].rect.left >= grid.columns[1] && texts[0].rect.right <= *last + tolerance &&
           texts[1].rect.left >= *last - tolerance && texts[1].rect.right <= grid.columns.back();
}

void AddSumsBelow(const CPieces& words, CTableGrid& grid) {
    constexpr double furthest = 2.5;
    CPieces below;
    std::ranges::copy_if(words, std::back_inserter(below), [&](const CPiece& word) {
        return IsText(word) && word.baseline > grid.rows.back() && word.rect.right > grid.columns.front() &&
               word.rect.left < grid.columns.back();
    });
    const auto last = static_cast<int32_t>(grid.columns.size()) - 2;
    double baseline = grid.rows.back();
    for (const CRow& row : FindRowsOfTexts(below)) {
        const CPieces texts = JoinWords(row);
        if (last < 2 || !AreSum(texts, grid) || texts[1].baseline - baseline > furthest * texts[1].size) {
            return;
        }
        const auto name =
            static_cast<int32_t>(std::ranges::upper_bound(grid.columns, texts[0].rect.left) - grid.columns.begin()) - 1;
        const auto index = static_cast<int32_t>(grid.rows.size()) - 1;
        if (name + 1 < last) {
            grid.spans.push_back({name, index, last, index + 1});
        }
        if (grid.openSumCount > 0) {
            grid.rows.back() = (grid.rows.back() + texts[1].rect.top) / 2;
        }
        baseline = texts[1].baseline;
        grid.rows.push_back(texts[1].rect.bottom + 2);
        ++grid.openSumCount;
    }
}

void AddNamesBeside(const CPieces& words, CTableGrid& grid) {
    constexpr std::size_t fewest = 3;
    const int32_t begin = grid.columns.front();
    const std::size_t rowCount = grid.rows.size() - 1;
    const int32_t usualWidth = (grid.columns.back() - begin) / static_cast<int32_t>(grid.columns.size() - 1);
    if (!grid.hasGrounds || rowCount < fewest || grid.columns.size() <= fewest) {
        return;
    }
    VObj::CArray<VObj::CRect> names(rowCount);
    VObj::CRect all;
    for (const CPiece& word : words) {
        const auto row = std::ranges::upper_bound(grid.rows, MiddleOf(word.rect).y) - grid.rows.begin() - 1;
        if (!IsText(word) || MiddleOf(word.rect).x > begin || row < 0 || row >= std::ssize(names)) {
            continue;
        }
        const auto index = static_cast<std::size_t>(row);
        const int32_t tolerance = Height(word.rect) / 4;
        if (word.rect.top < grid.rows[index] - tolerance || word.rect.bottom > grid.rows[index + 1] + tolerance) {
            return;  // a text that goes on from row to row
        }
        names[index] = word.rect;
        all = all.IsEmpty() ? word.rect : Joined(all, word.rect);
    }
    const auto namedCount = std::ranges::count_if(names, [](const VObj::CRect& name) { return !name.IsEmpty(); });
    if (static_cast<std::size_t>(namedCount) * 3 < rowCount * 2 || begin - all.left > 3 * usualWidth / 2) {
        return;
    }
    grid.columns.insert(grid.columns.begin(), std::min(all.left - Height(names.front()) / 2, begin - usualWidth / 2));
    std::ranges::transform(grid.spans, grid.spans.begin(), [](const VObj::CRect& span) { return Moved(span, 1, 0); });
}

/// How many columns and rows there are at least: less are texts beside each other.
constexpr std::size_t LeastGrid = 3;

/// Whether there are rows enough, all further apart than the lines of a text are.
static bool StandAsRows(const CPieces& words) {
    const VObj::CArray<CRow> lines = FindRowsOfTexts(words);
    const auto areClose = [](const CRow& line, const CRow& next) {
        return GetStep(line, next) < MostStep * next.front().size;
    };
    return lines.size() >= LeastGrid && std::ranges::adjacent_find(lines, areClose) == lines.end();
}

void AddRowsBetweenLines(const CPieces& words, CTableGrid& grid) {
    if (grid.columns.size() <= LeastGrid) {
        return;
    }
    for (std::size_t row = grid.rows.size() - 1; row > 0; --row) {
        const VObj::CRect place{grid.columns.front(), grid.rows[row - 1], grid.columns.back(), grid.rows[row]};
        const auto index = static_cast<int32_t>(row) - 1;
        const auto isOver = [&](const VObj::CRect& span) { return span.top <= index && span.bottom > index; };
        if (std::ranges::any_of(grid.spans, isOver)) {
            continue;
        }
        CPieces own;
        std::ranges::copy_if(words, std::back_inserter(own),
                             [&](const CPiece& word) { return CoversMost(place, word.rect); });
        if (2 * Height(place) < Height(grid.GetRect()) && !StandAsRows(own)) {
            continue;
        }
        PutInWritingOrder(own);
        const VObj::CArray<CTableGrid> written = TakeWrittenTables(own, false);
        if (!own.empty() || written.size() != 1 || written[0].columns.size() != grid.columns.size() ||
            written[0].rows.size() <= LeastGrid) {
            continue;
        }
        grid.hasLines = false;  // but some, which are looked for
        const VObj::CArray<int32_t>& rows = written[0].rows;
        grid.rows.insert(grid.rows.begin() + static_cast<std::ptrdiff_t>(row), rows.begin() + 1, rows.end() - 1);
        for (VObj::CRect& span : grid.spans) {
            span = span.top > index ? Moved(span, 0, static_cast<int32_t>(rows.size()) - 2) : span;
        }
    }
}

}  // namespace Recognition
