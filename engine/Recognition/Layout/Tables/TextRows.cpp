#include "Recognition/Layout/Tables/TextRows.h"

#include "Recognition/Layout/Words/JoinedWords.h"

#include <algorithm>
#include <cmath>

namespace Recognition {

namespace {

/// A cell between two lines, with its lines of text.
struct CTextsOfCell {
    VObj::CRect place;
    CPieces lines;
};

/// None where a cell reaches beyond its row.
VObj::CArray<CTextsOfCell> FindCells(const CPieces& words, const CTableGrid& grid, std::size_t row) {
    VObj::CArray<CTextsOfCell> cells;
    const auto index = static_cast<int32_t>(row);
    for (int32_t column = 0; column + 1 < std::ssize(grid.columns);) {
        const auto span = std::ranges::find_if(grid.spans, [&](const VObj::CRect& each) {
            return each.IncludesRect({column, index, column + 1, index + 1});
        });
        const int32_t next = span == grid.spans.end() ? column + 1 : span->right;
        if (span != grid.spans.end() && Height(*span) > 1) {
            return {};
        }
        CTextsOfCell& cell = cells.emplace_back();
        cell.place = {grid.columns[static_cast<std::size_t>(column)], grid.rows[row],
                      grid.columns[static_cast<std::size_t>(next)], grid.rows[row + 1]};
        CPieces own;
        std::ranges::copy_if(words, std::back_inserter(own),
                             [&](const CPiece& word) { return IsText(word) && CoversMost(cell.place, word.rect); });
        cell.lines = JoinRows(own);
        column = next;
    }
    return cells;
}

/// Whether a line only ends because the next word had no room in its cell. Numbers side by side are no text.
bool GoesOn(const CPiece& line, const CPiece& next, const VObj::CRect& cell) {
    const CPiece& word = next.words.empty() ? next : next.words.front();
    const auto areApart = [](const CPiece& one, const CPiece& other) { return RoomBetween(one, other) > WideBlank; };
    const bool isOfNumbers =
        line.words.size() > 1 && (line.digitCount > line.letterCount / 2 ||
                                  std::ranges::adjacent_find(line.words, areApart) != line.words.end());
    return !isOfNumbers && !line.isLeader &&
           next.baseline - line.baseline < MostStep * std::max(line.size, next.size) &&
           Width(line.rect) + Width(word.rect) + line.size > Width(cell);
}

/// Whether all texts end above a height, or begin below it. Where all other cells have numbers beside a line, it begins
/// a text.
bool DividesTexts(const VObj::CArray<CTextsOfCell>& cells, int32_t y) {
    const auto findNext = [=](const CTextsOfCell& cell) {
        return std::ranges::find_if(cell.lines, [=](const CPiece& line) { return line.baseline > y; });
    };
    return std::ranges::none_of(cells, [&](const CTextsOfCell& cell) {
        const auto next = findNext(cell);
        const auto hasNumbers = [&](const CTextsOfCell& other) {
            const auto own = findNext(other);
            return &other != &cell && own != other.lines.end() && own->digitCount > 0 && IsNumber(*own) &&
                   std::abs(own->baseline - next->baseline) < 2 * SameLine * own->size;
        };
        return next != cell.lines.begin() && next != cell.lines.end() && GoesOn(*(next - 1), *next, cell.place) &&
               std::ranges::count_if(cells, hasNumbers) * 2 < std::ssize(cells);
    });
}

/// What the letters of each row take, from above to below.
VObj::CArray<VObj::CRect> FindTextRows(const VObj::CArray<CTextsOfCell>& cells) {
    CPieces lines;
    for (const CTextsOfCell& cell : cells) {
        std::ranges::copy(cell.lines, std::back_inserter(lines));
    }
    std::ranges::sort(lines, {}, &CPiece::baseline);
    VObj::CArray<VObj::CRect> rows;
    for (const CPiece& line : lines) {
        const VObj::CRect letters{line.rect.left, line.rect.top, line.rect.right, static_cast<int32_t>(line.baseline)};
        if (rows.empty() ||
            (letters.top >= rows.back().bottom && DividesTexts(cells, (letters.top + rows.back().bottom) / 2))) {
            rows.push_back(letters);
        } else {
            rows.back() = Joined(rows.back(), letters);
        }
    }
    return rows;
}

/// Whether each cell has a text in a row.
bool IsFull(const VObj::CRect& row, const VObj::CArray<CTextsOfCell>& cells) {
    return std::ranges::all_of(cells, [&](const CTextsOfCell& cell) {
        return std::ranges::any_of(
            cell.lines, [&](const CPiece& line) { return line.baseline > row.top && line.baseline <= row.bottom + 1; });
    });
}

/// Where the words of a column leave room between them in all of its rows: a few lines are drawn between groups of
/// columns only. Other words may have such a place by chance, but not in many rows.
VObj::CArray<int32_t> FindColumnsIn(const VObj::CInterval& column, const VObj::CArray<CRow>& rows) {
    constexpr std::ptrdiff_t fewest = 5;
    VObj::CArray<VObj::CInterval> places;
    VObj::CArray<CRow> own;
    double size = 0;
    for (const CRow& row : rows) {
        CRow& texts = own.emplace_back();
        for (const CPiece& word : row) {
            const int32_t middle = MiddleOf(word.rect).x;
            if (middle > column.begin && middle < column.end) {
                texts.push_back(word);
                places.push_back({word.rect.left, word.rect.right});
                size = std::max(size, word.size);
            }
        }
    }
    VObj::CArray<int32_t> lines = FindGaps(std::move(places), std::max(static_cast<int32_t>(0.3 * size), 1));
    std::erase_if(lines, [&](int32_t x) {
        const auto hasBoth = [&](const CRow& texts) {
            return !texts.empty() && texts.front().rect.left < x && texts.back().rect.left > x;
        };
        return std::ranges::count_if(own, hasBoth) < std::max(fewest, std::ssize(rows) * 2 / 3);
    });
    return lines;
}

/// Adds lines to a column. What stands above only some of its new parts is a heading of all.
void DivideColumn(CTableGrid& grid, int32_t column, const VObj::CArray<int32_t>& lines, const CPieces& words,
                  int32_t headCount) {
    const auto added = static_cast<int32_t>(lines.size());
    for (VObj::CRect& span : grid.spans) {
        span.left += span.left > column ? added : 0;
        span.right += span.right > column ? added : 0;
    }
    grid.columns.insert(grid.columns.begin() + column + 1, lines.begin(), lines.end());
    for (int32_t row = 0; row < headCount; ++row) {
        const VObj::CRect whole{column, row, column + added + 1, row + 1};
        bool isFull = true;
        for (int32_t part = column; part <= column + added; ++part) {
            const VObj::CRect place{
                grid.columns[static_cast<std::size_t>(part)], grid.rows[static_cast<std::size_t>(row)],
                grid.columns[static_cast<std::size_t>(part) + 1], grid.rows[static_cast<std::size_t>(row) + 1]};
            isFull = isFull && std::ranges::any_of(words, [&](const CPiece& word) {
                         return IsText(word) && CoversMost(place, word.rect);
                     });
        }
        const auto isOver = [&](const VObj::CRect& span) { return !Common(span, whole).IsEmpty(); };
        if (!isFull && std::ranges::none_of(grid.spans, isOver)) {
            grid.spans.push_back(whole);
        }
    }
}

}  // namespace

void DivideAsTexts(const CPieces& words, CTableGrid& grid) {
    constexpr std::size_t fewestColumns = 3;
    constexpr std::ptrdiff_t fewestRows = 2;  // with a text in each column
    VObj::CArray<VObj::CRect> rows;
    for (std::size_t row = grid.rows.size() > 2 ? 1 : 0; row + 1 < grid.rows.size(); ++row) {  // heads have long names
        const VObj::CArray<CTextsOfCell> cells = FindCells(words, grid, row);
        const VObj::CArray<VObj::CRect> own = FindTextRows(cells);
        const auto isFull = [&](const VObj::CRect& texts) { return IsFull(texts, cells); };
        if (cells.size() >= fewestColumns && std::ranges::count_if(own, isFull) >= fewestRows) {
            std::ranges::copy(own, std::back_inserter(rows));
        }
    }
    if (rows.empty()) {
        return;
    }
    DivideRows(grid, rows);
    grid.hasLines = false;  // but some, which are looked for
    CPieces inRows;
    std::ranges::copy_if(words, std::back_inserter(inRows), [&](const CPiece& word) {
        return IsText(word) && word.baseline > rows.front().top && word.baseline < grid.rows.back();
    });
    const VObj::CArray<CRow> lines = FindRowsOfTexts(inRows);
    const auto headCount =
        static_cast<int32_t>(std::ranges::upper_bound(grid.rows, rows.front().bottom) - grid.rows.begin()) - 1;
    for (std::size_t column = grid.columns.size() - 1; column > 0; --column) {
        const VObj::CArray<int32_t> parts = FindColumnsIn({grid.columns[column - 1], grid.columns[column]}, lines);
        if (!parts.empty()) {
            DivideColumn(grid, static_cast<int32_t>(column) - 1, parts, words, headCount);
        }
    }
}

}  // namespace Recognition
