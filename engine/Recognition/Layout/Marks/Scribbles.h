#pragma once

#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// Thin strokes that go on for long and are no straight lines, as those of signatures. The shapes are all of the page.
VObj::CArray<VObj::CRect> FindScribbles(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes);

/// What has scribbles among its parts, and is one picture: a name in script letters, or a twig with its leaves. Letters
/// of a signature that are as small as those of texts are known by their colour: the marks are what a pen has written.
VObj::CArray<VObj::CRect> FindLargerDrawings(const VObj::CArray<VObj::CRect>& scribbles, const CStraightPage& page,
                                             const VObj::CArray<VObj::CRect>& shapes,
                                             const VObj::CArray<VObj::CRect>& marks);

}  // namespace Recognition
