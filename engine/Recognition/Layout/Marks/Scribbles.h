#pragma once

#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// Thin strokes that go on for long and are no straight lines, as those of signatures. The shapes are all of the page.
VObj::CArray<VObj::CRect> FindScribbles(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes);

/// The letters at the end of a text's line that the pen has touched, so that they became parts of the scribble. The
/// letters are those that stand free.
VObj::CArray<VObj::CRect> FindTouchedLetters(const CStraightPage& page, const VObj::CRect& scribble,
                                             const VObj::CArray<VObj::CRect>& letters);

}  // namespace Recognition
