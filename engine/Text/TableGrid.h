#pragma once

#include "Text/Elements.h"

/// The grid of a text table.
namespace TextLayout {

/// Columns or rows: everything that is done to one can be done to the other.
struct CAxis {
    VObj::CArray<int32_t> CTextTableGrid::*boundaries;
    int32_t VObj::CRect::*begin;
    int32_t VObj::CRect::*end;
};
inline constexpr CAxis Columns{&CTextTableGrid::columns, &VObj::CRect::left, &VObj::CRect::right};
inline constexpr CAxis Rows{&CTextTableGrid::rows, &VObj::CRect::top, &VObj::CRect::bottom};

void SortCells(CTextTableGrid& grid);
/// Whether the boundaries go up, and the cells are in order and cover each field of the grid once.
bool IsSound(const CTextTableGrid& grid);
/// Whether every cell of every table shows an element that is there, is no table and stands in no other cell.
bool AreTablesSound(const CElements& elements);

int32_t FindCell(const CTextTableGrid& grid, const VObj::CPoint& gridPoint);
void InsertBoundary(CTextTableGrid& grid, const CAxis& axis, int32_t after, int32_t position);
bool DeleteBoundary(CTextTableGrid& grid, const CAxis& axis, int32_t index);

}  // namespace TextLayout
