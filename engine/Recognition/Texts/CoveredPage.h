#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// What the lines of one block look like on a page without anything else, and where they lie.
struct CCoveredPage {
    CPix pix;
    VObj::CRect part;
    /// Times the size that it has on the page.
    int32_t scale = 1;
};

/// A block's frame may hold parts of pictures and of other blocks, which would be read as well. Without pixels when no
/// line lies on the page.
CCoveredPage CoverAllBut(const VObj::CArray<VObj::CRect>& lines, PIX* page);

/// The cell of a table without the lines around it, which its letters may touch. Without pixels when it doesn't lie on
/// the page.
CCoveredPage CutOutCell(const VObj::CRect& cell, PIX* page, int32_t resolution);

/// Leaves only so much paper around the ink. There must be ink.
CCoveredPage CutToInk(const CCoveredPage& page, int32_t margin);

}  // namespace Recognition
