#pragma once

#include "Recognition/Layout/Words/Pieces.h"

/// Tables without lines that aren't written row by row, told by the places of their texts.
namespace Recognition {

/// Short texts in rows and columns: at least three of these, as two are rather what belongs together.
struct CFoundTable {
    std::size_t begin = 0;
    std::size_t end = 0;
    VObj::CArray<VObj::CInterval> strips;
    /// The texts of each line.
    VObj::CArray<CRow> cells = {};
    CTableGrid grid = {};
};

/// The strips between columns, which are wider than the blanks between words. A heading over several columns may cross
/// some.
VObj::CArray<VObj::CInterval> FindStrips(std::span<const CRow> rows);

/// The texts at both sides of such strips. Those of neighbouring cells may stand as close as words do, but not quite.
CRow DivideAtStrips(const CRow& row, const VObj::CArray<VObj::CInterval>& strips);

/// Whether each column is written as a whole.
bool IsWrittenInColumns(const CFoundTable& table);

/// The first one from a row on.
VObj::COptional<CFoundTable> FindTable(const VObj::CArray<CRow>& rows, std::size_t from);

/// Whether it is none, but a list that goes on in the next columns, as a directory of names and numbers.
bool IsList(const CFoundTable& table);
/// The texts of each entry of a list, put together, so that they are divided into columns like any others.
CPieces GetEntries(const CFoundTable& table);

}  // namespace Recognition
