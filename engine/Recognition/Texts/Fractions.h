#pragma once

#include "Recognition/Texts/ShiftedMarks.h"

namespace Recognition {

/// Fractions such as "½", which are as high as a figure of their line, but made of small ones. The engine takes them
/// for one figure or two, or for none.
VObj::CArray<CShiftedMark> FindFractions(PIX* page, int32_t resolution, const CReadMark& read);

}  // namespace Recognition
