#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// The places of the cards on a picture of several, row by row. They must be lighter or darker than what lies around
/// them.
VObj::CArray<VObj::CRect> FindBusinessCards(PIX* gray, int32_t resolution);

}  // namespace Recognition
