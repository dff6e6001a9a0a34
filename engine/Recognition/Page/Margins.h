#pragma once

#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// Takes away what a scan shows beside all texts and pictures of its page: the edges of punched holes, the marks where
/// a letter is to be folded, the ragged line of the sheet's own edge or a fold, and cut letters of the next page of a
/// book. What may be a letter, a word or a picture of the page's own stays, and so does a strip of the next page that
/// has words. Answers where that was.
VObj::CArray<VObj::CRect> ClearMargins(CStraightPage& page);

}  // namespace Recognition
