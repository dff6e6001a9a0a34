#pragma once

#include "Recognition/Page/StraightPage.h"

#include <Lorvane/Params.h>

namespace Recognition {

struct CTableGrid {
    /// The outer lines, and those between the columns and the rows.
    VObj::CArray<int32_t> columns;
    VObj::CArray<int32_t> rows;
    /// The cells that span several columns or rows, counted in these.
    VObj::CArray<VObj::CRect> spans;
    /// Whether the page shows any.
    bool hasLines = true;
    /// Whether grounds tell its cells.
    bool hasGrounds = false;
    /// How many of its first rows stand above the lines that are drawn, and how many of the last ones below.
    std::size_t openHeadCount = 0;
    std::size_t openSumCount = 0;
    /// Whether it has names below lines to sign, which are no lines of its own.
    bool isToSign = false;

    VObj::CRect GetRect() const { return {columns.front(), rows.front(), columns.back(), rows.back()}; }
};

struct CLinedTables {
    VObj::CArray<CTableGrid> tables;
    /// Where lines cross as in a table, but hold hardly any letters, as those of charts and squared paper do.
    VObj::CArray<VObj::CRect> withoutLetters;
};

/// Tables that are drawn with lines, however light these are. They are taken out of the page before its layout is
/// analysed, which may else take the text below a table for a part of it.
CLinedTables FindLinedTables(const CStraightPage& page, const Lorvane::CTableAnalysisParams& params);

/// Divides the rows where some places leave room between them.
void DivideRows(CTableGrid& grid, const VObj::CArray<VObj::CRect>& places);

/// Divides the rows between whose texts no lines are drawn. The words are those of a file: it writes a cell at once, so
/// a new row begins where it comes back to one.
void DivideAsWritten(CTableGrid& grid, const VObj::CArray<VObj::CRect>& words);

/// The grid of a table whose place is known, told by its lines, or else by the gaps between its words, unless only
/// lines are to divide it.
CTableGrid FindGrid(PIX* binary, const VObj::CRect& table, int32_t resolution,
                    const Lorvane::CTableAnalysisParams& params);

}  // namespace Recognition
