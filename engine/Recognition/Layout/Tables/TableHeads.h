#pragma once

#include "Recognition/Layout/Tables/TableGrid.h"
#include "Recognition/Layout/Words/Pieces.h"

namespace Recognition {

/// Adds the names of a table's columns that stand above its first line, as many a drawn table has them. The words may
/// be all of the page.
void AddHeadAbove(const CPieces& words, CTableGrid& grid);

/// Adds the sums below a table's last line: each is a name and a number in the last column. The words may be all of the
/// page.
void AddSumsBelow(const CPieces& words, CTableGrid& grid);

/// Adds the names of the rows that stand on the paper beside a table whose other cells have grounds, as the hours of
/// many timetables do. The words may be all of the page.
void AddNamesBeside(const CPieces& words, CTableGrid& grid);

/// Leaves out a first row that only holds the title of the table: one cell over all columns, on a dark ground of its
/// own.
void LeaveOutTitle(const VObj::CArray<VObj::CRect>& darkGrounds, CTableGrid& grid);

/// Divides a scanned table that has lines round it and between its columns, but none between its rows, as texts that
/// stand in rows do. The words are those inside it.
void AddRowsBetweenLines(const CPieces& words, CTableGrid& grid);

}  // namespace Recognition
