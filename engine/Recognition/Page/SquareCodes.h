#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Where codes of small squares stand, be they read or not: those with a square in a ring at three of their corners,
/// however they are turned, and those with two solid sides and two dashed ones.
VObj::CArray<VObj::CRect> FindSquareCodes(PIX* binary);

}  // namespace Recognition
