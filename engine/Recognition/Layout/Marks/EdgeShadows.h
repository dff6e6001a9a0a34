#pragma once

#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// Whether a picture is only the shadow that scans have along an edge of the paper. It fades into the paper, while
/// printed bars end abruptly.
bool IsEdgeShadow(const VObj::CRect& picture, const CStraightPage& page);

}  // namespace Recognition
