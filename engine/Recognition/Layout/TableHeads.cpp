#include "Recognition/Layout/TableHeads.h"

#include "Recognition/Layout/WrittenTables.h"

#include <algorithm>

namespace Recognition {

/// The parts of the line that stands as close above a table as texts stand to the lines of their cells.
static CPieces FindLineAbove(const CPieces& words, const VObj::CRect& table) {
    constexpr double closest = 0.9;
    CPieces near = words;
    std::erase_if(near, [&](const CPiece& word) {
        const double room = table.top - word.baseline;
        return !IsText(word) || room < -SameLine * word.size || room > (closest + MostStep) * word.size ||
               word.rect.right <= table.left || word.rect.left >= table.right;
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
    grid.rows.insert(grid.rows.begin(), head.top - 2);
    for (VObj::CRect& span : grid.spans) {
        span = Moved(span, 0, 1);
    }
}

}  // namespace Recognition
