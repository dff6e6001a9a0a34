#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Parts letters that touch some of the next line, as where the lines of a receipt stand close: the engine would take
/// them for one letter, which spoils both words.
void PartTouchingLines(PIX* page);

}  // namespace Recognition
