#pragma once

#include "Recognition/Layout/DrawnParts.h"

namespace Recognition {

/// Where boxes of one size stand apart from each other, in rows and columns as seats and desks do, or as the bars of a
/// chart on one foot. The cells of a table touch. The rows are those of letters.
VObj::CArray<VObj::CRect> FindRowsOfBoxes(const VObj::CArray<CDrawnPart>& parts, const VObj::CArray<VObj::CRect>& rows,
                                          int32_t resolution);

}  // namespace Recognition
