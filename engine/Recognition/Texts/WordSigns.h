#pragma once

#include "Recognition/Texts/ReadWord.h"
#include "Recognition/Texts/TickBoxes.h"

/// Boxes, dots, dashes and rings are no letters, but the engine takes them for some.
namespace Recognition {

/// Of a word whose letters have got their places. The boxes to tick are those of its page.
void RestoreSigns(CReadWord& word, const VObj::CArray<CTickBox>& boxes);

/// Whether a letter is a box to tick.
bool IsBox(const CReadLetter& letter);

}  // namespace Recognition
