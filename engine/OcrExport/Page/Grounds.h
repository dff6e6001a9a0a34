#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// Gives the cells of tables their grounds, and their letters none but the one that marks doubts. `asSeen` takes them
/// from the page's picture, also for empty cells; otherwise, and without a picture, a cell has that of all its letters.
/// All places must be those on the picture.
void ColorCells(CPage& page, bool asSeen, Kavari::CBlockColor ofDoubts);
/// Those of one table alone.
void ColorCells(const CPage& page, bool asSeen, Kavari::CBlockColor ofDoubts, CBlock& table);

/// Texts on a bar or in a box of one colour get that as their ground, with the place that it fills as their frame.
/// Those side by side on a bar become a row of cells, unless all `keepPlaces`: then the bar is a ground of the page.
void TakeGrounds(CPage& page, Kavari::CBlockColor ofDoubts, bool keepPlaces = false);

}  // namespace OcrExport
