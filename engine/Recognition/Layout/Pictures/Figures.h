#pragma once

#include "Recognition/Layout/PlaceReader.h"

namespace Recognition {

/// Boxes on a scan of which a line above or below says that they are figures, as windows of programs, drawings and
/// plans in a frame: what is written in them are labels. Those with nothing but a text, as that of a program, are none.
VObj::CArray<VObj::CRect> FindFigures(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                      const CPlaceReader& reader);

}  // namespace Recognition
