#pragma once

#include "Recognition/Page/CleanPage.h"

namespace Recognition {

/// Takes away the thin boxes that are drawn close around words of a line, as around links, and what strikes words out:
/// their letters would run into each other, or become a table.
void RemoveLinesOnWords(CPagePix& pix, int32_t resolution);

/// Answers where boxes are that are drawn with dashes, without those at their sides, which would be read as letters.
VObj::CArray<VObj::CRect> TakeSidesOfDashedBoxes(CPagePix& pix, int32_t resolution);

}  // namespace Recognition
