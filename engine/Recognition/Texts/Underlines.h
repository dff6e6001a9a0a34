#pragma once

#include "Recognition/Page/StraightPage.h"

#include <TextLayout/RecognizedText.h>

namespace Recognition {

/// Finds the words of a text that are underlined and, in a text from a file, those that are struck out. All places are
/// those on the picture; letters from a file reach from the highest to the lowest place of their font.
void FindUnderlines(const CStraightPage& page, bool isFromFile, TextLayout::CRecognizedText& text);

}  // namespace Recognition
