#pragma once

#include "Recognition/Texts/TickBoxes.h"

namespace Recognition {

/// The thin circles before the answers of a form, of which one is to be ticked. Those that are have a disc inside.
VObj::CArray<CTickBox> FindTickCircles(PIX* ink, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution);

}  // namespace Recognition
