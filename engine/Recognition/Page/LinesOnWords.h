#pragma once

#include "Recognition/Page/CleanPage.h"

namespace Recognition {

/// Takes lines that are black on a picture of their own away from all of a page's.
void EraseLines(PIX* lines, int32_t resolution, CPagePix& pix);

/// Takes away the thin boxes that are drawn close around words of a line, as around links, and what strikes words out:
/// their letters would run into each other, or become a table. Also hides from what is read the rules between the parts
/// of a page that a bad print has left in pieces, where letters may touch them. Answers where words are struck out.
VObj::CArray<VObj::CRect> RemoveLinesOnWords(CPagePix& pix, int32_t resolution);

/// Takes away dashes that would be read as letters, those of rules and at the sides of boxes. What isn't read keeps the
/// rules. Answers where the boxes are.
VObj::CArray<VObj::CRect> TakeDashes(CPagePix& pix, int32_t resolution);

}  // namespace Recognition
