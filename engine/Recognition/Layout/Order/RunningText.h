#pragma once

#include "Recognition/Layout/Words/Pieces.h"

/// Columns of text, told by the shapes of their lines.
namespace Recognition {

/// Adds the words of a part of a line.
void AddWords(const CPiece& part, CPieces& words);

/// Whether a line ends because the first word of the one below it had no room: it goes on there.
bool IsBroken(const CPiece& line, const CPiece& next, int32_t end);

/// Columns of a page hold long lines, what these go on with, and hardly anything else.
bool IsRunningText(const CPieces& parts);

/// Whether texts side by side begin at the same height, each below a heading of its own. Both columns may hold several.
bool HaveTitles(CPieces left, CPieces right);

}  // namespace Recognition
