#pragma once

#include "Synthesis/DocumentFacts.h"

namespace Synthesis {

/// Whether small letters are higher against tall ones than those with serifs.
bool HaveShapeOfSans(const CLetterFacts& letters);

/// Whether the letters of each paragraph have no serifs rather than some, as if none was typed. `texts` names the text
/// that each is in, and `known` is the face of the document's usual text, if its styles tell it.
std::vector<char> FindSans(const CDocumentFacts& facts, const VObj::CArray<int32_t>& texts,
                           const std::vector<char>& isBold, const VObj::COptional<EFace>& known);

}  // namespace Synthesis
