#pragma once

#include "Drawings/PageTexts.h"

namespace Drawings {

/// On a poster a headline, and what else stands above all that is drawn, has nothing but the ground of that behind it:
/// the picture begins below.
CPlace WithoutHeadline(const CPlace& picture, const CPageTexts& texts, const std::vector<CDrawnShape>& shapes,
                       CEffort& effort);

}  // namespace Drawings
