#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// A line of a page with signs of mathematics that stands alone, as formulas do, with its number.
struct CSeenFormula {
    VObj::CRect rect;
    /// Whether it has fractions or signs higher than a line, which no text can show.
    bool isHigh = false;
    /// Whether there is a number in brackets at the right edge of its column.
    bool hasNumber = false;
};

/// The formulas that stand between the texts of a page, told by the shapes there. Those in running text are none.
VObj::CArray<CSeenFormula> FindFormulas(VObj::CArray<VObj::CRect> shapes, int32_t resolution);

}  // namespace Recognition
