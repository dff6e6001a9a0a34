#pragma once

#include "Recognition/Layout/Words/Pieces.h"

namespace Recognition {

/// Makes one piece of each name with its value, as the price behind a dish, and of what else belongs together on a line
/// though there is much room between it.
void JoinPairs(CPieces& pieces);

}  // namespace Recognition
