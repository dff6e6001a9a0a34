#pragma once

#include "Recognition/Texts/ReadWord.h"
#include "Recognition/Texts/TickBoxes.h"

namespace Recognition {

/// Restores what the engine gets wrong again and again, as the letters' shapes and places tell: it loses letters, reads
/// them twice, and takes them for others. The boxes to tick are those of the word's page.
void CorrectWord(CReadWord& word, const VObj::CArray<CTickBox>& boxes);

}  // namespace Recognition
