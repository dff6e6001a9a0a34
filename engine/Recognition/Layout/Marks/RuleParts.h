#pragma once

#include "Recognition/Page/Pix.h"

/// Lines between texts that are seen in parts.
namespace Recognition {

/// Level lines of an inch or more, which may slope a little. What runs from one side of the paper to the other is its
/// edge, a fold, or to be torn, and nothing is printed right at its upper or lower end.
VObj::CArray<VObj::CRect> FindLongRules(PIX* drawn, int32_t resolution);

/// Adds dashed lines to others. Grain breaks parts of thin ones into dashes, to which the other parts belong, if these
/// are thinner than that.
void AddDashedRules(VObj::CArray<VObj::CRect>& lines, const VObj::CArray<VObj::CRect>& dashed, int32_t thick);

/// Makes one of level lines between which there is as much ink as in one, as where letters touch it.
void JoinAcrossLetters(VObj::CArray<VObj::CRect>& lines, PIX* binary);

}  // namespace Recognition
