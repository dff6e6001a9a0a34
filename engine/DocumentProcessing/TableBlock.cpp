#include "DocumentProcessing/TableBlock.h"

#include <algorithm>

/// The stored form: what every block has; for the columns and then for the rows the inner lines (int32) and the kinds
/// of all lines, each an array of int8; the cells.
namespace DocumentProcessing {

namespace {

int32_t PlaceOf(const VObj::CArray<int32_t>& inner, int32_t index, int32_t begin, int32_t end) {
    VObj::Verify(index >= 0 && static_cast<std::size_t>(index) <= inner.size() + 1);
    return index == 0                                       ? begin
           : static_cast<std::size_t>(index) > inner.size() ? end
                                                            : inner[static_cast<std::size_t>(index) - 1];
}

}  // namespace

void CTableBlock::CLines::Reset(const VObj::CArray<int32_t>& lines, int32_t pieceCount) {
    inner = lines;
    kinds.assign(inner.size() + 2, VObj::CArray<int8_t>(static_cast<std::size_t>(pieceCount)));
}

int32_t CTableBlock::CLines::Add(int32_t position, int32_t begin, int32_t end) {
    const auto next = std::ranges::upper_bound(inner, position);
    VObj::Verify(position > (next == inner.begin() ? begin : next[-1]) && position < end);
    const auto divided = next - inner.begin();
    inner.insert(next, position);
    kinds.insert(kinds.begin() + divided + 1, VObj::CArray<int8_t>(kinds.front().size()));
    return static_cast<int32_t>(divided);
}

int8_t& CTableBlock::CLines::Kind(int32_t index, int32_t piece) {
    VObj::Verify(index >= 0 && static_cast<std::size_t>(index) < kinds.size() && piece >= 0 &&
                 static_cast<std::size_t>(piece) < kinds.front().size());
    return kinds[static_cast<std::size_t>(index)][static_cast<std::size_t>(piece)];
}

bool CTableBlock::CLines::IsValid(int32_t begin, int32_t end, int32_t pieceCount) const {
    const auto isComplete = [&](const VObj::CArray<int8_t>& pieces) {
        return pieces.size() == static_cast<std::size_t>(pieceCount) &&
               std::ranges::all_of(pieces, [](int8_t kind) { return kind >= -1 && kind <= 3; });
    };
    return std::ranges::adjacent_find(inner, std::greater_equal<>()) == inner.end() &&
           (inner.empty() || (inner.front() > begin && inner.back() < end)) && kinds.size() == inner.size() + 2 &&
           std::ranges::all_of(kinds, isComplete);
}

CTableBlock::CTableBlock() {
    SetGrid({}, {});
}

int32_t CTableBlock::GetColumnLine(int32_t index) const {
    const VObj::CRect bounds = region->GetBoundingRect();
    return PlaceOf(columns.inner, index, bounds.left, bounds.right);
}

int32_t CTableBlock::GetRowLine(int32_t index) const {
    const VObj::CRect bounds = region->GetBoundingRect();
    return PlaceOf(rows.inner, index, bounds.top, bounds.bottom);
}

int32_t CTableBlock::GetColumnLineKind(int32_t index, int32_t row) const {
    return const_cast<CTableBlock*>(this)->columns.Kind(index, row);
}

int32_t CTableBlock::GetRowLineKind(int32_t index, int32_t column) const {
    return const_cast<CTableBlock*>(this)->rows.Kind(index, column);
}

void CTableBlock::SetColumnLineKind(int32_t index, int32_t row, int32_t kind) {
    VObj::Verify(kind >= -1 && kind <= 3);
    columns.Kind(index, row) = static_cast<int8_t>(kind);
}

void CTableBlock::SetRowLineKind(int32_t index, int32_t column, int32_t kind) {
    VObj::Verify(kind >= -1 && kind <= 3);
    rows.Kind(index, column) = static_cast<int8_t>(kind);
}

void CTableBlock::AddColumnLine(int32_t x) {
    const VObj::CRect bounds = region->GetBoundingRect();
    AddLine(columns, rows, x, bounds.left, bounds.right, &VObj::CRect::left, &VObj::CRect::right);
}

void CTableBlock::AddRowLine(int32_t y) {
    const VObj::CRect bounds = region->GetBoundingRect();
    AddLine(rows, columns, y, bounds.top, bounds.bottom, &VObj::CRect::top, &VObj::CRect::bottom);
}

void CTableBlock::AddLine(CLines& lines, CLines& crossing, int32_t position, int32_t begin, int32_t end,
                          int32_t VObj::CRect::*from, int32_t VObj::CRect::*to) {
    const int32_t divided = lines.Add(position, begin, end);
    for (VObj::CArray<int8_t>& pieces : crossing.kinds) {
        pieces.insert(pieces.begin() + divided, pieces[static_cast<std::size_t>(divided)]);
    }
    VObj::CArray<CTableCell> secondParts;
    for (CTableCell& cell : cells) {
        const bool isCrossed = cell.place.*from <= divided && cell.place.*to > divided;
        cell.place.*from += cell.place.*from > divided;
        cell.place.*to += cell.place.*to > divided;
        if (isCrossed) {
            VObj::CRect second = cell.place;
            cell.place.*to = second.*from = divided + 1;
            secondParts.push_back(MakeCell(second));
            FitContent(cell);
        }
    }
    std::ranges::move(secondParts, std::back_inserter(cells));
    SortCells();
}

void CTableBlock::MergeCells(const VObj::CRect& place) {
    const auto meets = [&](const CTableCell& cell) {
        return cell.place.left < place.right && place.left < cell.place.right && cell.place.top < place.bottom &&
               place.top < cell.place.bottom;
    };
    VObj::Verify(!place.IsEmpty() && VObj::CRect{0, 0, GetColumnCount(), GetRowCount()}.IncludesRect(place) &&
                 std::ranges::all_of(
                     cells, [&](const CTableCell& cell) { return !meets(cell) || place.IncludesRect(cell.place); }));
    CTableCell merged = GetCell(place.left, place.top);
    merged.place = place;
    FitContent(merged);
    std::erase_if(cells, meets);
    cells.push_back(std::move(merged));
    SortCells();
}

void CTableBlock::SetGrid(const VObj::CArray<int32_t>& columnLines, const VObj::CArray<int32_t>& rowLines) {
    const auto columnCount = static_cast<int32_t>(columnLines.size()) + 1;
    const auto rowCount = static_cast<int32_t>(rowLines.size()) + 1;
    CLines newColumns;
    CLines newRows;
    newColumns.Reset(columnLines, rowCount);
    newRows.Reset(rowLines, columnCount);
    const VObj::CRect bounds = region->GetBoundingRect();
    VObj::Verify(newColumns.IsValid(bounds.left, bounds.right, rowCount) &&
                 newRows.IsValid(bounds.top, bounds.bottom, columnCount));
    columns = std::move(newColumns);
    rows = std::move(newRows);
    cells.clear();
    for (int32_t row = 0; row < rowCount; ++row) {
        for (int32_t column = 0; column < columnCount; ++column) {
            cells.push_back(MakeCell({column, row, column + 1, row + 1}));
        }
    }
}

CTableCell& CTableBlock::GetCell(int32_t column, int32_t row) {
    const auto found = std::ranges::find_if(cells, [&](const CTableCell& cell) {
        return cell.place.IncludesRect({column, row, column + 1, row + 1});
    });
    VObj::Verify(found != cells.end());
    return *found;
}

CTableCell CTableBlock::MakeCell(const VObj::CRect& place) const {
    CTableCell cell;
    cell.place = place;
    cell.content = VObj::Make<ITextBlock>();
    cell.content->id = VObj::CGuid::Create();
    FitContent(cell);
    return cell;
}

void CTableBlock::FitContent(CTableCell& cell) const {
    cell.content->region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    cell.content->region->SetRect(GetCellRect(cell));
}

void CTableBlock::SortCells() {
    std::ranges::sort(cells, {}, [](const CTableCell& cell) { return std::pair(cell.place.top, cell.place.left); });
}

void CTableBlock::Serialize(VObj::CArchive& archive) {
    ITableBlock::Serialize(archive);
    archive.Serialize(columns.inner, columns.kinds, rows.inner, rows.kinds, cells);
    if (archive.IsLoading()) {
        const VObj::CRect bounds = region->GetBoundingRect();
        archive.Check(columns.IsValid(bounds.left, bounds.right, rows.GetCount()) &&
                      rows.IsValid(bounds.top, bounds.bottom, columns.GetCount()) && AreCellsValid());
    }
}

/// Whether every point of the grid has exactly one cell. The kinds of the lines, which were stored one by one, have
/// shown that the grid is no larger than its data.
bool CTableBlock::AreCellsValid() const {
    const VObj::CRect grid{0, 0, GetColumnCount(), GetRowCount()};
    VObj::CArray<bool> isCovered(static_cast<std::size_t>(grid.right) * static_cast<std::size_t>(grid.bottom));
    for (const CTableCell& cell : cells) {
        if (cell.place.IsEmpty() || !grid.IncludesRect(cell.place)) {
            return false;
        }
        for (int32_t row = cell.place.top; row < cell.place.bottom; ++row) {
            for (int32_t column = cell.place.left; column < cell.place.right; ++column) {
                const std::size_t point = static_cast<std::size_t>(row) * static_cast<std::size_t>(grid.right) +
                                          static_cast<std::size_t>(column);
                if (isCovered[point]) {
                    return false;
                }
                isCovered[point] = true;
            }
        }
    }
    return std::ranges::find(isCovered, false) == isCovered.end();
}

}  // namespace DocumentProcessing
