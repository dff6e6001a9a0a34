#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// The grey form of a coloured page without the stamps, signatures and notes that lie over black letters, which nobody
/// could read otherwise. Null when there are none.
CPix WithoutStamps(const Image::CPixels& colors, const Image::CPixels& gray, int32_t resolution);

}  // namespace Recognition
