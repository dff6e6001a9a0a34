#pragma once

#include "Synthesis/LetterClasses.h"

#include <map>

namespace Synthesis {

/// Whether each cell of the scanned tables is bold, by its paragraph. A few letters, and above all figures, tell their
/// weight badly, and signs and the shortest words, such as "No." and "%", not at all, so the cells beside them count.
std::map<std::size_t, bool> FindBoldCells(const CDocumentFacts& facts, const CLetterClasses& classes);

}  // namespace Synthesis
