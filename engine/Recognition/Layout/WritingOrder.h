#pragma once

#include "Recognition/Layout/Pieces.h"

namespace Recognition {

/// Gives the words of a scan the order in which a file would write them: columns of running text one after the other,
/// tables row by row, and all else line by line.
void PutInWritingOrder(CPieces& words);

/// Makes one line of all words that stand side by side.
CPieces JoinRows(const CPieces& words);

}  // namespace Recognition
