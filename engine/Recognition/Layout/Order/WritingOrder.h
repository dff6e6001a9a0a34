#pragma once

#include "Recognition/Layout/Words/Pieces.h"

namespace Recognition {

/// Gives the words of a scan the order in which a file would write them: columns of running text one after the other,
/// tables row by row, and all else line by line. Level lines that are drawn across columns end these.
void PutInWritingOrder(CPieces& words, const CPieces& levelLines = {});

}  // namespace Recognition
