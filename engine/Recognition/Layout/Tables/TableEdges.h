#pragma once

#include "Recognition/Layout/Tables/TableGrid.h"
#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// Moves the edges of a table that its texts tell to where its lines are drawn, or the grounds of its rows end: those
/// between the rows, and the outer ones, unless others stand in between.
void FitToDrawnEdges(const CStraightPage& page, const VObj::CArray<VObj::CRect>& others, CTableGrid& grid);

}  // namespace Recognition
