#include "Recognition/Layout/Tables/TextRows.h"

#include "Recognition/Layout/Words/JoinedWords.h"

#include <algorithm>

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

/// Whether a line only ends because the next word had no room in its cell.
bool GoesOn(const CPiece& line, const CPiece& next, const VObj::CRect& cell) {
    const CPiece& word = next.words.empty() ? next : next.words.front();
    return next.baseline - line.baseline < MostStep * std::max(line.size, next.size) &&
           Width(line.rect) + Width(word.rect) + line.size > Width(cell);
}

/// Whether all texts end above a height, or begin below it.
bool DividesTexts(const VObj::CArray<CTextsOfCell>& cells, int32_t y) {
    return std::ranges::none_of(cells, [=](const CTextsOfCell& cell) {
        const auto next = std::ranges::find_if(cell.lines, [=](const CPiece& line) { return line.baseline > y; });
        return next != cell.lines.begin() && next != cell.lines.end() && GoesOn(*(next - 1), *next, cell.place);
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
    if (!rows.empty()) {
        DivideRows(grid, rows);
        grid.hasLines = false;  // but some, which are looked for
    }
}

}  // namespace Recognition
