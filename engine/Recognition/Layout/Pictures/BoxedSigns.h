#pragma once

#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// Those of the coloured places that are small boxes with light letters, as of a logo or around a page's number.
/// Letters that could be read aren't light any more.
VObj::CArray<VObj::CRect> FindBoxedSigns(const CStraightPage& page, const VObj::CArray<VObj::CRect>& grounds);

}  // namespace Recognition
