#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// What lines on a page are, in pixels. They are black, and nothing else is; the rows are those of the page's letters.
struct CDrawnLines {
    /// Level and upright ones.
    VObj::CArray<VObj::CRect> lines;
    /// Parts of slanted and bent ones, and what they go around, if it is round.
    VObj::CArray<VObj::CRect> strokes;
    /// Boxes that stand apart. Their lines are there, too.
    VObj::CArray<VObj::CRect> frames;
    /// Marks and lines that are thicker than others.
    VObj::CArray<VObj::CRect> marks;
};
CDrawnLines FindDrawnLines(CPix ink, const VObj::CArray<VObj::CRect>& rows, int32_t resolution);

}  // namespace Recognition
