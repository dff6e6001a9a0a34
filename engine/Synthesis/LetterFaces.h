#pragma once

#include "Synthesis/DocumentFacts.h"

namespace Synthesis {

/// The kind of face of each paragraph, told which of them are bold. `known` is that of the document's usual text, if
/// its styles tell it.
VObj::CArray<EFace> FindFaces(const CDocumentFacts& facts, const std::vector<char>& isBold,
                              const VObj::COptional<EFace>& known);

}  // namespace Synthesis
