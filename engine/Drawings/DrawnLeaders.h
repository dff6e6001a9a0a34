#pragma once

#include "Drawings/Places.h"

#include <vector>

namespace Drawings {

/// Rows of drawn dots that lead from names to their prices, which end below each other.
std::vector<CPlace> FindDrawnLeaders(const std::vector<CDrawnShape>& shapes, const std::vector<CPlace>& words);

}  // namespace Drawings
