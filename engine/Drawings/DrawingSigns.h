#pragma once

#include "Drawings/Places.h"

#include <vector>

/// What tells a drawing made of nothing but level and upright lines and boxes from the lines, frames and grounds of
/// texts and tables.
namespace Drawings {

struct CDrawing {
    CPlace place;
    /// Made of pixels, and perhaps drawn on.
    bool isRaster = false;
    /// Whole with its labels, as its ground tells.
    bool isFramed = false;
    /// Between two axes, so that all that is written there belongs to it.
    bool isChart = false;
    /// Between its parts, where these are alike.
    double room = 0;
};

/// Too small for a table or a frame of texts, as most logos are.
inline bool IsSmall(const CPlace& place) {
    constexpr double largest = 44;
    return std::max(Width(place), Height(place)) < largest;
}

/// Makes one line of the dashes of each.
void JoinDashes(std::vector<CDrawnShape>& shapes);

/// Whether shapes that touch are drawn so that no table could be: its lines run through from side to side, and end
/// where they meet others.
bool AreNoTable(const std::vector<CDrawnShape>& shapes, const CPlace& whole, CEffort& effort);

/// Whether some of these are the marks of a scale: short lines in a row, apart from each other. A frame may have two at
/// its corners.
bool HoldScale(const std::vector<CDrawnShape>& shapes, CEffort& effort);

/// Whether there are such marks of an upright scale and of a level one, as charts have.
bool HoldTwoScales(const std::vector<CDrawnShape>& shapes, CEffort& effort);

/// Whether one line runs along the left side of a place and another along its foot, and none along the others.
bool HaveAxes(const std::vector<CDrawnShape>& shapes, const CPlace& place);

/// Whether lines cross inside a place that is too small for a table, as in a logo. Boxes to tick have nothing inside.
bool HoldLinesOfLogo(const std::vector<CDrawnShape>& shapes, const CPlace& whole);

/// Where bars of different lengths, as thick as each other, stand side by side on one level, or begin below each other,
/// with this much room between them at least.
std::vector<CPlace> FindBarCharts(const std::vector<CPlace>& bars, double leastRoom);

/// Where boxes of one size stand apart from each other in rows and columns, as seats, desks and keys do, and the cells
/// of a table don't, and may hold a word each; or where they make up the words of a crossword.
std::vector<CDrawing> FindRowsOfBoxes(const std::vector<CDrawnShape>& shapes, const std::vector<CPlace>& words);

}  // namespace Drawings
