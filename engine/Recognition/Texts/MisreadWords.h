#pragma once

#include "Recognition/Texts/ReadWord.h"

#include <functional>

namespace Recognition {

/// Whether an engine's dictionary has a word.
using CDictionary = std::function<bool(VObj::CUnicodeStringView)>;

/// Gives a word that no dictionary has another letter, where that makes it the only known one of those that the engine
/// finds possible: "shces" is "shoes" then, and "tumed" is "turned".
void RestoreKnownWord(CReadWord& word, const CDictionary& dictionary);

}  // namespace Recognition
