#pragma once

#include "Recognition/Page/Pix.h"

#include <TextLayout/RecognizedText.h>

#include <functional>

namespace Recognition {

/// What the recogniser finds on pixels; nothing when it was stopped.
using CReadPixels = std::function<VObj::COptional<TextLayout::CRecognizedText>(PIX*)>;

/// Puts pictures (`TextLayout::SmallPicture`) in the place of lines that the recogniser can't read, such as signatures,
/// letters of ornate fonts, and scripts that nobody has chosen: it is unsure of their words, and finds others in them
/// at each size. Lines with a few misread words stay. False when it was stopped.
bool KeepIllegibleLines(PIX* page, const CReadPixels& read, TextLayout::CRecognizedText& text);

/// What stands in a cell that nothing was read in, as a tick by hand; empty when there is nothing but specks.
VObj::CRect FindUnreadDrawing(PIX* binary, const VObj::CRect& cell, int32_t resolution);

}  // namespace Recognition
