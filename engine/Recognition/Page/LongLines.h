#pragma once

#include "Recognition/Page/CleanPage.h"

namespace Recognition {

/// What is black in long lines, or thin and only darker than the paper in very long ones: those between columns are
/// often pale. They may slope a little, and are paler where they go from one row of pixels to the next: so each has a
/// pixel more on both of its sides. Those of digital pages may be rows of dots that one doesn't tell apart.
CPix FindLongLines(const CPagePix& page, int32_t resolution, bool isLevel, int32_t shortest, bool isDigital = false);

/// Takes upright lines away from what is read, as those between columns and beside texts: they would be letters. All
/// else keeps them.
void TakeUprightLines(CPagePix& pix, int32_t resolution);

}  // namespace Recognition
