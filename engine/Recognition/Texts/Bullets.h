#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Where a sign stands among those at its height.
struct CPlaceInLine {
    /// How much room there is at both sides.
    int32_t before = INT32_MAX;
    int32_t behind = INT32_MAX;
    /// How high capitals are there.
    int32_t capital = 0;
    /// How far its middle stands above what they stand on.
    int32_t rise = 0;
};

/// Nothing where hardly any letter follows. The shapes are sorted from left to right.
VObj::COptional<CPlaceInLine> FindPlaceInLine(const VObj::CRect& sign, const VObj::CArray<VObj::CRect>& shapes,
                                              int32_t resolution);

/// Before an item of a list.
struct CSeenBullet {
    VObj::CRect rect;
    bool isRing = false;
};

/// The bullets of lists among the shapes of a page: discs, rings, squares, triangles, four diamonds, or dashes, alone
/// before a line. The engine takes them for one sign or another, or leaves them out.
VObj::CArray<CSeenBullet> FindBullets(PIX* ink, VObj::CArray<VObj::CRect> shapes, int32_t resolution);
/// Those that are thin or pale, so that hardly anything of them is ink, or not all of a ring.
VObj::CArray<CSeenBullet> FindPaleBullets(PIX* ink, PIX* pale, int32_t resolution);

}  // namespace Recognition
