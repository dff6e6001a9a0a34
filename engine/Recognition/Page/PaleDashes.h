#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Thin dashes behind words, which a scan leaves so pale that they are no ink. They become as dark as letters. The page
/// is grey and even, and has ink where it is darker than the level.
void DarkenPaleDashes(PIX* even, PIX* binary, int32_t level, int32_t paper, int32_t resolution);

}  // namespace Recognition
