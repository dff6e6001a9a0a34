#pragma once

#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// Whether a picture only shows a hole that was punched near the edge of the paper, which is black on many scans. The
/// shapes are all of the page.
bool IsPunchHole(const VObj::CRect& picture, const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes);

}  // namespace Recognition
