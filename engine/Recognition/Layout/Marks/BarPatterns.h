#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Where many high bars stand close to each other, as in barcodes, be they read or not: no text looks so.
VObj::CArray<VObj::CRect> FindBarPatterns(PIX* binary, int32_t resolution);

}  // namespace Recognition
