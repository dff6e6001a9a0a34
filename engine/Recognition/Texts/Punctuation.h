#pragma once

#include "Recognition/Texts/ReadWord.h"

namespace Recognition {

/// Of the marks that end words and sentences, the engine takes some for others, though their ink tells them apart.
void TellPunctuation(CReadWord& word);

/// Adds the comma or the point behind a sign that was taken out of the word's end, as in "Miller*, Smith". The engine
/// leaves out what stands apart from the letters.
void AddSignBehindMarks(CReadWord& word);

/// Small apostrophes seem to be straight. Where one within a word is curved, all are.
void MakeApostrophesAlike(VObj::CUnicodeString& text);

}  // namespace Recognition
