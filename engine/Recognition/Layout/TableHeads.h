#pragma once

#include "Recognition/Layout/Pieces.h"

namespace Recognition {

/// Adds the names of a table's columns that stand above its first line, as many a drawn table has them. The words may be
/// all of the page.
void AddHeadAbove(const CPieces& words, CTableGrid& grid);

}  // namespace Recognition
