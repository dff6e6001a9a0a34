#include "Text/TableGrid.h"

#include <set>

namespace TextLayout {

void SortCells(CTextTableGrid& grid) {
    std::ranges::sort(grid.cells, {},
                      [](const CTextTableCell& cell) { return std::pair(cell.grid.top, cell.grid.left); });
}

bool IsSound(const CTextTableGrid& grid) {
    if (grid.columns.size() < 2 || grid.rows.size() < 2 || !std::ranges::is_sorted(grid.columns) ||
        !std::ranges::is_sorted(grid.rows)) {
        return false;
    }
    const auto columnCount = static_cast<int32_t>(grid.columns.size()) - 1;
    const auto rowCount = static_cast<int32_t>(grid.rows.size()) - 1;
    // How far down each column is covered. A cell must begin right there.
    VObj::CArray<int32_t> covered(static_cast<std::size_t>(columnCount));
    for (const CTextTableCell& cell : grid.cells) {
        const VObj::CRect& rect = cell.grid;
        if (rect.IsEmpty() || !VObj::CRect{0, 0, columnCount, rowCount}.IncludesRect(rect)) {
            return false;
        }
        for (int32_t column = rect.left; column < rect.right; ++column) {
            if (std::exchange(covered[static_cast<std::size_t>(column)], rect.bottom) != rect.top) {
                return false;
            }
        }
    }
    return std::ranges::all_of(covered, [&](int32_t rows) { return rows == rowCount; }) &&
           std::ranges::is_sorted(grid.cells, {},
                                  [](const CTextTableCell& cell) { return std::pair(cell.grid.top, cell.grid.left); });
}

bool AreTablesSound(const CElements& elements) {
    std::set<VObj::CGuid> shown;
    for (const auto& [id, element] : elements) {
        const auto* const table = ValueOf<CTextTableGrid>(element);
        if (table == nullptr) {
            continue;
        }
        const auto isSound = [&](const CTextTableCell& cell) {
            const CElementPtr content = FindIn(elements, cell.content);
            return content != nullptr && ValueOf<CTextTableGrid>(content) == nullptr &&
                   shown.insert(cell.content).second;
        };
        if (!IsSound(*table) || !std::ranges::all_of(table->cells, isSound)) {
            return false;
        }
    }
    return true;
}

int32_t FindCell(const CTextTableGrid& grid, const VObj::CPoint& gridPoint) {
    const auto found = std::ranges::find_if(grid.cells, [&](const CTextTableCell& cell) {
        return cell.grid.left <= gridPoint.x && gridPoint.x < cell.grid.right && cell.grid.top <= gridPoint.y &&
               gridPoint.y < cell.grid.bottom;
    });
    return found != grid.cells.end() ? static_cast<int32_t>(found - grid.cells.begin()) : -1;
}

void InsertBoundary(CTextTableGrid& grid, const CAxis& axis, int32_t after, int32_t position) {
    auto& boundaries = grid.*axis.boundaries;
    VObj::Verify(after >= 0 && after < std::ssize(boundaries) - 1);
    const auto next = boundaries.begin() + after + 1;
    VObj::Verify(next[-1] <= position && position <= *next);
    boundaries.insert(next, position);
    for (CTextTableCell& cell : grid.cells) {
        cell.grid.*axis.begin += cell.grid.*axis.begin > after;
        cell.grid.*axis.end += cell.grid.*axis.end > after;
    }
}

bool DeleteBoundary(CTextTableGrid& grid, const CAxis& axis, int32_t index) {
    auto& boundaries = grid.*axis.boundaries;
    const auto endsThere = [&](const CTextTableCell& cell) {
        return cell.grid.*axis.begin == index || cell.grid.*axis.end == index;
    };
    if (index <= 0 || index >= std::ssize(boundaries) - 1 || std::ranges::any_of(grid.cells, endsThere)) {
        return false;
    }
    boundaries.erase(boundaries.begin() + index);
    for (CTextTableCell& cell : grid.cells) {
        cell.grid.*axis.begin -= cell.grid.*axis.begin > index;
        cell.grid.*axis.end -= cell.grid.*axis.end > index;
    }
    return true;
}

}  // namespace TextLayout
