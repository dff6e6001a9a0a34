#pragma once

#include "Recognition/Page/CleanPage.h"

namespace Recognition {

/// The resolution that makes a page as large as paper is, and its letters as large as letters are; -1 when it lies
/// outside the allowed ones, or there is nothing to tell it by. `size` is that of the whole picture.
int32_t GuessResolution(const CCleanPage& page, VObj::CSize size, VObj::CInterval allowed);

}  // namespace Recognition
