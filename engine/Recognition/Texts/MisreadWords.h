#pragma once

#include "Recognition/Texts/ReadWord.h"

#include <Ocr/IRecognizerSession.h>

namespace Recognition {

using Ocr::CDictionary;

/// Gives a word that no dictionary has another letter, where that makes it the only known one of those that the engine
/// finds possible: "shces" is "shoes" then, and "tumed" is "turned".
void RestoreKnownWord(CReadWord& word, const CDictionary& dictionary);

}  // namespace Recognition
