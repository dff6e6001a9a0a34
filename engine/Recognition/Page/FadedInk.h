#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Makes light letters as dark as the usual ink, on a page whose ground is even now: those in light colours, and those
/// that are faded or badly printed. Their edges are as sharp as those of the others. Letters that show through the
/// paper, stains and shadows are blurred, and stay as they are. Answers whether edges can tell that: not on a picture
/// that is blurred itself, which stays as it is. What is light in or beside inverted zones are only their edges.
/// Each way, one pixel of the picture became so many parts.
bool RestoreFadedInk(PIX* even, int32_t ground, int32_t usualInk, int32_t resolution, int32_t parts,
                     const VObj::CArray<VObj::CRect>& invertedZones);

}  // namespace Recognition
