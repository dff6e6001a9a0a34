#pragma once

#include "Drawings/Places.h"

#include <vector>

namespace Drawings {

/// Lines to write on that a running text goes on behind, as in "within ____ days". Each is as high as its text.
std::vector<CPlace> FindDrawnBlanks(const std::vector<CDrawnShape>& shapes, const std::vector<CPlace>& words);

}  // namespace Drawings
