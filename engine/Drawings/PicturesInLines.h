#pragma once

#include "Drawings/Places.h"

#include <span>
#include <vector>

namespace Drawings {

/// What may stand among words, in points. Larger ones are pictures by themselves.
constexpr double LargestInLine = 28;
inline bool FitsIntoLine(const CPlace& picture) {
    return Width(picture) <= LargestInLine && 2 * Height(picture) < LargestInLine;
}

/// Small pictures that stand in a line of text like words, such as the sign of a button that it speaks of.
std::vector<CPlace> FindPicturesInLines(std::span<const CDrawnShape> shapes, const std::vector<CPlace>& words);

}  // namespace Drawings
