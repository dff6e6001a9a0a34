#pragma once

#include "Recognition/Layout/Tables/TableGrid.h"
#include "Recognition/Page/CleanPage.h"

/// The lines that tables are drawn with, as pixels.
namespace Recognition {

enum class EWay { Across, Down };

/// The ink of the page, with lines that are lighter than any.
CPix AddFaintLines(const CPagePix& page, int32_t resolution);

/// What is long and thin, with what the scanner left out of it.
CPix FindLinePixels(PIX* region, EWay way);

/// The middles of the lines that cross at least a third of the region. Thin ones that aren't quite straight have only
/// parts beside each other.
VObj::CArray<int32_t> FindLines(PIX* lines, EWay way);

/// Whether a line is drawn along one side of a cell.
bool HasLine(PIX* lines, const VObj::CRect& side);

/// Lines are dark all along or pale all along, or have no ink beside them. The edges of letters below each other only
/// look like one.
bool IsEvenLine(PIX* ink, const VObj::CRect& line);

/// Removes what worn lines between the cells of a table have left, which seems to be letters.
void RemovePiecesOfLines(const CTableGrid& grid, int32_t resolution, VObj::CArray<VObj::CRect>& letters);

}  // namespace Recognition
