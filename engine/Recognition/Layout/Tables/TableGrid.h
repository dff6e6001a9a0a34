#pragma once

#include <VObj/Base/Values.h>

namespace Recognition {

struct CTableGrid {
    /// The outer lines, and those between the columns and the rows.
    VObj::CArray<int32_t> columns;
    VObj::CArray<int32_t> rows;
    /// The cells that span several columns or rows, counted in these.
    VObj::CArray<VObj::CRect> spans;
    /// The only cells that have lines, counted in the same way, if others have none.
    VObj::CArray<VObj::CRect> fields = {};
    /// Whether the page shows all of them. It may have some where texts divide it, which are looked for.
    bool hasLines = true;
    /// Whether grounds tell its cells.
    bool hasGrounds = false;
    /// How many of its first rows stand above the lines that are drawn, and how many of the last ones below.
    std::size_t openHeadCount = 0;
    std::size_t openSumCount = 0;
    /// Whether it has names below lines to sign, which are no lines of its own.
    bool isToSign = false;

    VObj::CRect GetRect() const { return {columns.front(), rows.front(), columns.back(), rows.back()}; }
    /// All cells, counted in columns and rows.
    VObj::CArray<VObj::CRect> GetCells() const;
    /// Where such a cell lies.
    VObj::CRect GetPlace(const VObj::CRect& cell) const;
};

/// The middles of the gaps that no span crosses, and that are at least so wide.
VObj::CArray<int32_t> FindGaps(VObj::CArray<VObj::CInterval> spans, int32_t least);

/// Divides the rows where some places leave room between them.
void DivideRows(CTableGrid& grid, const VObj::CArray<VObj::CRect>& places);

}  // namespace Recognition
