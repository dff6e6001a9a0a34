#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Takes the letters of lines that run upwards or downwards away from the others, and answers the frames of these
/// lines. Nobody has read them.
VObj::CArray<VObj::CRect> TakeTurnedLines(VObj::CArray<VObj::CRect>& letters, int32_t resolution);

}  // namespace Recognition
