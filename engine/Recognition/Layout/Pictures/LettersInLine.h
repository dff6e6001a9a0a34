#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// What tells large letters from drawings, whatever their font: they stand in a line with others. The shapes are those
/// of the page.
bool StandsInLine(PIX* binary, const VObj::CRect& letter, const VObj::CArray<VObj::CRect>& shapes);

}  // namespace Recognition
