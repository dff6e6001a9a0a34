#pragma once

#include "Recognition/Layout/Words/Pieces.h"

namespace Recognition {

/// In a form, the room behind a name is no gap between columns where a line is drawn to write on: the name reaches to
/// its end. The pieces are the words of a page and its things.
void WidenToLinesToFillIn(CPieces& pieces);

/// All words that stand in one line with those.
CPieces TakeLinesToFillIn(CPieces& pieces);

}  // namespace Recognition
