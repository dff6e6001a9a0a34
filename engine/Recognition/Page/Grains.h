#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// A black-and-white page without its dark tints, which are grains there: their light letters have become dark ones on
/// paper. Null if there are none, or the page is a grey one.
CPix ClearGrains(PIX* gray, int32_t resolution);

}  // namespace Recognition
