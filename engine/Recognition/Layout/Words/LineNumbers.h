#pragma once

#include "Recognition/Page/Pix.h"

#include <functional>

namespace Recognition {

/// Small numbers in the margin count the lines of a text, each one or every fifth. They belong to none of its
/// sentences. Takes the letters of those that stand in one column, evenly below each other, and answers their places.
/// What else stands so, as the bullets of a list, is told by whoever can read it.
VObj::CArray<VObj::CRect> TakeLineNumbers(VObj::CArray<VObj::CRect>& letters, int32_t resolution,
                                          const std::function<bool(const VObj::CArray<VObj::CRect>&)>& areNumbers);

}  // namespace Recognition
