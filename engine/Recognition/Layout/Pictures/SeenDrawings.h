#pragma once

#include "Recognition/Layout/Pictures/Pictures.h"

namespace Recognition {

/// The pictures of a scan, each whole with its labels. What is drawn there, and its words, are told as the file of a
/// digital page would tell them; then both have the same pictures. The shapes are those of the page. The ground is the
/// page without letters, so many times smaller. What seems to be a table and is a chart becomes a drawn place.
VObj::CArray<VObj::CRect> FindSeenDrawings(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                           CKnownPlaces& known, PIX* ground, int32_t scale);

}  // namespace Recognition
