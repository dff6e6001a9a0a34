#pragma once

#include "Recognition/Layout/Pieces.h"

namespace Recognition {

/// Whether two words or lines that follow each other stand on one line.
bool AreOnOneLine(const CPiece& word, const CPiece& next);

/// Puts words together that follow each other on a line, but for those that have much room between them.
CPieces JoinWords(CPieces words);

}  // namespace Recognition
