#pragma once

#include "Recognition/Layout/Tables/TableGrid.h"
#include "Recognition/Layout/Words/Pieces.h"

namespace Recognition {

/// Divides what stands between two lines of a drawn table where its texts are several rows. The words may be all of the
/// page.
void DivideAsTexts(const CPieces& words, CTableGrid& grid);

}  // namespace Recognition
