#pragma once

#include "Recognition/Layout/Tables.h"
#include "Recognition/Page/StraightPage.h"

namespace Recognition {

/// What one knows of a scan before its drawings are found.
struct CKnownPlaces {
    /// Made of pixels.
    VObj::CArray<VObj::CRect> photos;
    /// They belong to drawings.
    VObj::CArray<VObj::CRect> drawn;
    VObj::CArray<CTableGrid> tables;
};

/// The pictures of a scan, each whole with its labels. What is drawn there, and its words, are told as the file of a
/// digital page would tell them; then both have the same pictures. The shapes are those of the page. The ground is the
/// page without letters, so many times smaller.
VObj::CArray<VObj::CRect> FindSeenDrawings(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                           const CKnownPlaces& known, PIX* ground, int32_t scale);

}  // namespace Recognition
