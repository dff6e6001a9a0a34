#pragma once

#include "Recognition/Page/StraightPage.h"

/// What belongs to pictures of which only parts were seen.
namespace Recognition {

/// Words so close above or below small pictures that no text stands there, as a name at the foot of a figure.
VObj::CArray<VObj::CRect> FindCloseNames(const VObj::CArray<VObj::CRect>& pictures,
                                         const VObj::CArray<VObj::CRect>& shapes, int32_t resolution);

}  // namespace Recognition
