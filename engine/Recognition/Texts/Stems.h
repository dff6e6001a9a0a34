#pragma once

#include "Recognition/Texts/ReadWord.h"

/// "I", "l", "i", "1", "J" and "j" are hardly more than a stem. What is at its ends tells them apart.
namespace Recognition {

/// Finds those that have a point above, or reach below the line.
void TellStems(CReadWord& word);

/// Whether the upper serif of a stem is as wide as the lower one, unlike that of an "l".
bool HasSerifsOfI(const CReadWord& word, const VObj::CRect& stem);

}  // namespace Recognition
