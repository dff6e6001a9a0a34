#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Whether what was found looks like lines of letters, and not like a picture or a shadow.
bool AreLetters(PIX* letters, int32_t resolution);

struct CInvertedZones {
    VObj::CArray<VObj::CRect> all;
    /// Those that are photos with a title.
    VObj::CArray<VObj::CRect> photos;
};

/// Light letters on a dark bar or box become dark letters on paper; answers where. To be done before the ground is
/// evened out, which would bleach the bar, and the letters with it. The light squares of codes are no letters.
CInvertedZones TurnInvertedZones(PIX* gray, int32_t resolution, const VObj::CArray<VObj::CRect>& codes);

}  // namespace Recognition
