#pragma once

#include "Recognition/Layout/Words/Pieces.h"

namespace Recognition {

/// The words of a scan before it is read, line by line and from left to right, with the sizes and places that those of
/// a file have. None on pages with more shapes than any text has letters, as maps. Lines of text end at upright ones
/// that are drawn between columns.
CPieces FindSeenWords(VObj::CArray<VObj::CRect> shapes, int32_t resolution,
                      const VObj::CArray<VObj::CRect>& uprightLines = {});

}  // namespace Recognition
