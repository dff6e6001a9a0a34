#pragma once

#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// The boxes that lie in a place on a ground of another lightness, which shows on all their sides, as fields, lists and
/// buttons do in the windows of programs. The cells of tables lie side by side, with thin lines between them at most.
VObj::CArray<VObj::CRect> FindPanels(const CStraightPage& page, const VObj::CRect& place);

}  // namespace Recognition
