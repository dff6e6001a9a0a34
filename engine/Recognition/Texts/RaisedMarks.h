#pragma once

#include "Recognition/Texts/ReadWord.h"

#include <functional>

namespace Recognition {

/// Reads a grey picture that only has a few letters; empty where that is not sure.
using CReadAlone = std::function<VObj::CUnicodeString(PIX*)>;

/// Reads what is raised at the end of a word, as in "240th" and behind what has a note. Such letters are so small that
/// the engine takes them for quotation marks, unless it has them alone and enlarged.
void ReadRaisedMark(CReadWord& word, PIX* gray, const CReadAlone& read);

}  // namespace Recognition
