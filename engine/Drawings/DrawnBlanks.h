#pragma once

#include "Drawings/Places.h"

#include <vector>

namespace Drawings {

/// Lines to write on among the words of a text, as in "within ____ days" or "____/5 points". Each is as high as its
/// text.
std::vector<CPlace> FindDrawnBlanks(const std::vector<CDrawnShape>& shapes, const std::vector<CPlace>& words);

}  // namespace Drawings
