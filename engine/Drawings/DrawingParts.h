#pragma once

#include "Drawings/DrawnPage.h"

namespace Drawings {

/// Points between parts of one drawing.
constexpr double PartGap = 6;

/// Gives drawings what belongs to them and stands apart: the lines of their grid, other parts, legends, labels.
void AddParts(std::vector<CDrawing>& drawings, CDrawnPage page);

}  // namespace Drawings
