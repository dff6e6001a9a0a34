#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// A black-and-white page without its dark tints, which are grains there: their light letters have become dark ones on
/// paper. Black grounds have lost their light grains. Null if the page is a grey one.
CPix ClearGrains(PIX* gray, int32_t resolution);

}  // namespace Recognition
