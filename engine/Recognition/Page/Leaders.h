#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Dots that lead from a title to the number of its page, or stand for what is to be filled in; from left to right. The
/// engine takes them for letters, and then loses the numbers.
using CLeader = VObj::CArray<VObj::CRect>;

/// Those among the shapes of a page.
VObj::CArray<CLeader> FindLeaders(VObj::CArray<VObj::CRect> shapes, int32_t resolution);
void Clear(const VObj::CArray<CLeader>& leaders, PIX* page);

}  // namespace Recognition
