#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// A black-and-white page without its tints, which are grains there. Light letters on dark ones have become dark ones
/// on paper, and black grounds have lost their light grains.
struct CClearPage {
    /// Null if the page is a grey one.
    CPix gray;
    /// Where dark tints were: grains may have eaten into their letters.
    VObj::CArray<VObj::CRect> darkTints = {};
};
CClearPage ClearGrains(PIX* gray, int32_t resolution);

}  // namespace Recognition
