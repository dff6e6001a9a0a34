#pragma once

#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// Takes away what a scan shows beside all texts and pictures of its page: the edge of the sheet, holes, staples, dirt,
/// and cut letters of the next page. What may be a letter, a word or a picture of the page's own stays.
/// Answers where that was.
VObj::CArray<VObj::CRect> ClearMargins(CStraightPage& page);

}  // namespace Recognition
