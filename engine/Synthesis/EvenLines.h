#pragma once

#include "Synthesis/LetterClasses.h"

namespace Synthesis {

/// Short lines of one text, as those of an address, are as large as the longest one that looks like them, where their
/// heights differ by no more than a pixel: that is much in small letters. Those as large as a longer one stay so.
void AlignShortLines(const CDocumentFacts& facts, const CLetterClasses& classes, VObj::CArray<int32_t>& classOf);

}  // namespace Synthesis
