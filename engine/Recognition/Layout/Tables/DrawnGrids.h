#pragma once

#include "Recognition/Layout/Tables/TableGrid.h"
#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Whether a grid has far more columns than a table, and most are too narrow for a text. Its thousands of cells would
/// be read for nothing.
bool IsGraphPaper(const CTableGrid& grid, int32_t resolution);

/// Whether lines that cross as in a table are those of a drawing: a chart, a plan, a puzzle, a window on a screen. The
/// grid is one of the page.
bool IsDrawnGrid(const CTableGrid& grid, PIX* binary, int32_t resolution);

}  // namespace Recognition
