#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Copiers leave scattered black dots of pale grounds. Answers the grey page without these, but with the letters on
/// them; null if it has no such ground.
CPix ClearSpeckledGrounds(PIX* gray, int32_t resolution);

}  // namespace Recognition
