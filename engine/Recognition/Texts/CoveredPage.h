#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// What the lines of one block look like on a page without anything else, and where they lie.
struct CCoveredPage {
    CPix pix;
    VObj::CRect part;
};

/// A block's frame may hold parts of pictures and of other blocks, which would be read as well. Without pixels when no
/// line lies on the page.
CCoveredPage CoverAllBut(const VObj::CArray<VObj::CRect>& lines, PIX* page, bool isCell);

/// Leaves only so much paper around the ink. There must be ink.
CCoveredPage CutToInk(const CCoveredPage& page, int32_t margin);

}  // namespace Recognition
