#pragma once

#include "Drawings/Places.h"

#include <vector>

namespace Recognition {

/// Makes what was seen of a page's drawings as exact as a file tells it: lines are whole that were pale or lay behind
/// something, and edges on one line lie there.
void MakeExact(std::vector<Drawings::CDrawnShape>& shapes);

}  // namespace Recognition
