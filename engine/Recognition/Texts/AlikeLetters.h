#pragma once

#include "Recognition/Page/Pix.h"

#include <TextLayout/RecognizedText.h>

namespace Recognition {

/// Corrects words by the pictures of their letters. Letters that are printed in one font look the same, and most of
/// them are read rightly: so a word with a doubtful letter is put together anew from the pictures of those that are
/// sure. The texts stand on the page whose ink is given, and have the other readings of their letters.
void CompareLetters(const VObj::CArray<TextLayout::CRecognizedText*>& texts, PIX* ink);

}  // namespace Recognition
