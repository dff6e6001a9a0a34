#pragma once

#include "Recognition/Texts/ReadWord.h"

namespace Recognition {

/// Mends what the engine gets wrong on papers of all kinds, and says where the letters stand. Typewritten hyphens are
/// as long as dashes.
void CorrectWord(CReadWord& word, bool isTypewritten);

}  // namespace Recognition
