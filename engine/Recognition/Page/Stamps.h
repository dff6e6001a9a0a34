#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

struct CUnstampedPage {
    /// The grey form of a page without the stamps, signatures and notes that lie over black letters, which nobody could
    /// read otherwise, and without the coloured boxes close around links. Null when there are none.
    CPix pix;
    VObj::CArray<VObj::CRect> stamps;
    /// What else is there in coloured ink. It may be printed, too.
    VObj::CArray<VObj::CRect> others;
};

/// The picture is coloured or grey.
CUnstampedPage WithoutStamps(const Image::CPixels& picture, const Image::CPixels& gray, int32_t resolution);

}  // namespace Recognition
