#pragma once

#include <Image/LineCurves.h>
#include "Imaging/Pix.h"

namespace Image {

/// Nothing when the lines are straight and level, or there are too few to tell.
VObj::COptional<CLineCurves> FindLineCurves(const PIX* pix);
CPix StraightenLines(const PIX* pix, const CLineCurves& curves);

}  // namespace Image
