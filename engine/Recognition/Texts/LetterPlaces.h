#pragma once

#include "Recognition/Texts/ReadWord.h"

/// The engine loses letters, reads them twice, and says only about where they stand. The shapes of the ink tell it.
namespace Recognition {

/// The shapes of a place from left to right; dots and accents belong to what is above or below them.
VObj::CArray<VObj::CRect> FindLetterShapes(PIX* ink, const VObj::CRect& place);

/// Whether the letters of a word stand from right to left.
bool RunsToLeft(const CReadWord& word);

/// Finds the shapes of a word, and mends its letters until each has a shape, if that can be done.
void PlaceLetters(CReadWord& word);

}  // namespace Recognition
