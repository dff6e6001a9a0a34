#pragma once

#include "Recognition/Layout/Tables/TableGrid.h"
#include "Recognition/Page/Pix.h"

namespace Recognition {

/// The cells of a grid that reach over several columns or rows: between them no line is drawn, nor have they texts that
/// stand further apart than the gap. Both pictures are those of the grid's region.
VObj::CArray<VObj::CRect> FindSpans(const CTableGrid& grid, PIX* lines, PIX* text, int32_t gap);

}  // namespace Recognition
