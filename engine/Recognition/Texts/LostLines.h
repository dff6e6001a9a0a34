#pragma once

#include "Recognition/Page/Pix.h"

#include <TextLayout/RecognizedText.h>

/// Where lines of a block are much larger or smaller than its others, the engine may leave them out, as the title above
/// a notice. It reads them when they stand alone.
namespace Recognition {

/// Heights that divide the lines that were read from those that were left out; none when all were read.
VObj::CArray<int32_t> DivideAtLostLines(PIX* ink, const TextLayout::CRecognizedText& text, int32_t resolution);

}  // namespace Recognition
