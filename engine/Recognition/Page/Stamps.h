#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// The grey form of a page without the stamps, signatures and notes that lie over black letters, which nobody could
/// read otherwise. Null when there are none. The picture is coloured or grey.
CPix WithoutStamps(const Image::CPixels& picture, const Image::CPixels& gray, int32_t resolution);

}  // namespace Recognition
