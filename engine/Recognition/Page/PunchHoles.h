#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Makes holes that were punched near the edges of the paper as light as it: scans show them black, or grey. What is
/// printed beside them stays.
void ClearPunchHoles(PIX* gray, int32_t resolution);

}  // namespace Recognition
