#pragma once

#include "Recognition/Texts/UnknownWords.h"

namespace Recognition {

/// Has words read again by themselves that the engine isn't sure of, such as "ete." and "Etsgvier". They become what
/// it reads alike at several sizes, and surely: words that dictionaries have, and all else only where no letter gets
/// lost. Those that it reads as before are sure from then on. None change where most are unsure, as on bad scans and in
/// other scripts. False when it was stopped.
bool ReadUnsureWords(const CReadAlone& read, TextLayout::CRecognizedText& text);

}  // namespace Recognition
