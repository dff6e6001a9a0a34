#pragma once

#include "Recognition/Page/StraightPage.h"

/// What belongs to pictures of which only parts were seen.
namespace Recognition {

/// Words so close above or below small pictures that no text stands there, as a name at the foot of a figure.
VObj::CArray<VObj::CRect> FindCloseNames(const VObj::CArray<VObj::CRect>& pictures,
                                         const VObj::CArray<VObj::CRect>& shapes, int32_t resolution);

/// Gives pictures what is hardly darker than the paper and goes on beside them, unless texts stand there.
void AddPaleParts(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                  VObj::CArray<VObj::CRect>& pictures);

}  // namespace Recognition
