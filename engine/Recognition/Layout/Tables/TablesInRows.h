#pragma once

#include "Recognition/Layout/Tables/TableGrid.h"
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

/// Whether each column is written as a whole.
bool IsWrittenInColumns(const CFoundTable& table);

/// Whether all that stands below the head of some column are numbers.
bool HasColumnOfNumbers(const CFoundTable& table);

/// The first one from a row on.
VObj::COptional<CFoundTable> FindTable(const VObj::CArray<CRow>& rows, std::size_t from);

/// Whether it is none, but a list that goes on in the next columns, as a directory of names and numbers.
bool IsList(const CFoundTable& table);
/// The texts of each entry of a list, put together, so that they are divided into columns like any others.
CPieces GetEntries(const CFoundTable& table);

}  // namespace Recognition
