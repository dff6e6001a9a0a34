#pragma once

#include "Recognition/Layout/Words/Pieces.h"

namespace Recognition {

/// Takes the texts out of the words of a page whose columns are made of blanks: listings of programs, and drawings that
/// are made of characters. They are no tables, and one reads them line by line. Their letters are those of a
/// typewriter, unlike most of the page: where all of it was typed, somebody has made its tables in this way.
VObj::CArray<VObj::CRect> TakeTypedTexts(CPieces& pieces);

}  // namespace Recognition
