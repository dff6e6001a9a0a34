#pragma once

#include "Recognition/Page/Pix.h"

#include <TextLayout/RecognizedText.h>

namespace Recognition {

/// Small raised figures, as those of notes and in "m\u00B2", are taken for apostrophes, stars and the like. But they
/// look like the page's other figures, only smaller. The texts stand on the page whose ink is given.
void RestoreRaisedFigures(const VObj::CArray<TextLayout::CRecognizedText*>& texts, PIX* ink);

}  // namespace Recognition
