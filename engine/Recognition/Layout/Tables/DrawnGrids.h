#pragma once

#include "Recognition/Layout/Tables/Tables.h"

namespace Recognition {

/// Whether most of what is black there has the size of letters, apart from lines. Drawings, photos and the covers of
/// books may pass for tables.
bool HoldsLetters(PIX* binary, const VObj::CRect& table, int32_t resolution);

/// Whether lines that cross as in a table are those of a drawing: a chart, a plan, a puzzle, a window on a screen. The
/// grid is one of the page.
bool IsDrawnGrid(const CTableGrid& grid, PIX* binary, int32_t resolution);

}  // namespace Recognition
