#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// The level between ink and ground, told by the strongest edges only. So it does not matter how much text there is,
/// and stains, letters that show through and the paper's grain stay on the side of the ground.
int32_t FindInkLevel(PIX* gray);

}  // namespace Recognition
