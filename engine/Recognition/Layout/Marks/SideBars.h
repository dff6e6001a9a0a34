#pragma once

#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// Upright bars that stand free beside lines of text, from above the first of these to below the last, as at
/// letterheads, quotations and notes.
VObj::CArray<VObj::CRect> FindSideBars(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes);

}  // namespace Recognition
