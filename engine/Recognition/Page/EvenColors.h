#pragma once

#include "Recognition/Page/Pix.h"

/// Pages whose paper has one colour, and whose letters have another.
namespace Recognition {

/// Makes the paper of a grey page as light as that, whatever its colour and the light that fell on it.
CPix EvenGround(PIX* gray, int32_t ground, int32_t resolution);

}  // namespace Recognition
