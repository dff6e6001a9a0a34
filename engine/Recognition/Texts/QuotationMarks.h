#pragma once

#include "Recognition/Texts/ReadWord.h"

namespace Recognition {

/// The engine takes the mark that opens or ends a quotation for a single one, for two, or for one and a bracket, though
/// its strokes can be counted.
void TellQuotationMarks(CReadWord& word);

}  // namespace Recognition
