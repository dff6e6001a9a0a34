#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Lines of text whose letters consist of loose dots, as all that is pale does on a black-and-white page. Grain and
/// even tints are none.
VObj::CArray<VObj::CRect> FindDottedLines(PIX* gray, int32_t resolution);

}  // namespace Recognition
