#pragma once

#include "Recognition/Layout/Tables/TableGrid.h"
#include "Recognition/Layout/Words/Pieces.h"

namespace Recognition {

/// Boxes to fill in that stand apart from each other, with their names beside them, as in a table of which only some
/// cells have lines. The words are those of a file, and may be all of the page.
VObj::CArray<CTableGrid> FindTablesOfFields(const VObj::CArray<VObj::CRect>& boxes, const CPieces& words,
                                            int32_t resolution);

}  // namespace Recognition
