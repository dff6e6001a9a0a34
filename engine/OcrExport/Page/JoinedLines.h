#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// Lines of neighbouring columns that were read as one, as those on a fold of the paper are, become two again.
void SeparateJoinedLines(CPage& page);

}  // namespace OcrExport
