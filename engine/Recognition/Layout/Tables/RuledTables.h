#pragma once

#include "Recognition/Layout/Tables/TableGrid.h"
#include "Recognition/Layout/Words/Pieces.h"

/// Tables with lines above and below them, and below their heads, but none between their columns.
namespace Recognition {

/// Gives tables that their texts tell all that stands between such lines: the order in which words are written, or more
/// room above a row, may have hidden heads, sums and whole parts of them. The pieces are the words of the page and its
/// things.
void FillBetweenRules(const CPieces& pieces, VObj::CArray<CTableGrid>& tables);

/// Leaves out of tables the notes right below their last lines, which seem to go on with their last rows.
void EndAtRules(const CPieces& pieces, VObj::CArray<CTableGrid>& tables);

/// What stands below the heads of tables that have a line above and below them, and one at the end of the table. Below
/// the head of a newspaper, which looks alike, there are columns of text.
VObj::CArray<VObj::CRect> FindPlacesBelowHeads(const CPieces& pieces);

}  // namespace Recognition
