#pragma once

#include "Recognition/Texts/ReadWord.h"

namespace Recognition {

/// Mends letters that the engine takes for others, as their forms, heights and neighbours tell. They have got their
/// places.
void RestoreLetters(CReadWord& word);

}  // namespace Recognition
