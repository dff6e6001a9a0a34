#pragma once

#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// Drawings in lines, logos and signs, among the shapes of a page and those dark areas that are no pictures of
/// themselves.
VObj::CArray<VObj::CRect> FindDrawnPictures(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                            const VObj::CArray<VObj::CRect>& areas);

}  // namespace Recognition
