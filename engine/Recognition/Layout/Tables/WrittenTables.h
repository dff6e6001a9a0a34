#pragma once

#include "Recognition/Layout/Tables/TableGrid.h"
#include "Recognition/Layout/Words/Pieces.h"

/// Tables without lines, told by the order in which they are written: cell beside cell, row below row.
namespace Recognition {

/// Takes their words out of the pieces, which are the words of a page in that order and its things.
VObj::CArray<CTableGrid> TakeWrittenTables(CPieces& words, bool isRightToLeft);

}  // namespace Recognition
