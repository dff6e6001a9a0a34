#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Where many dots of one size stand in rows and columns, as in a logo: no text has more than one row of them.
VObj::CArray<VObj::CRect> FindDotPatterns(PIX* binary, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution);

}  // namespace Recognition
