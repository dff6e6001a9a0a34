#pragma once

#include "Recognition/Texts/IllegibleLines.h"

namespace Recognition {

/// Puts pictures in the place of words within a line that the recogniser can't read, as `KeepIllegibleLines` does with
/// whole lines: formulas, and names whose letters stand at several heights. It is unsure of them, no dictionary has
/// them, and by themselves they are read otherwise at each size. Names, numbers, addresses and code that it reads alike
/// stay text, and so do all words of texts where many are unsure. False when it was stopped.
bool KeepIllegibleWords(PIX* page, const CReadPixels& read, TextLayout::CRecognizedText& text);

}  // namespace Recognition
