#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// Short texts in boxes side by side, as the sums at the top of a statement, look like a table without lines. Each
/// column in a box becomes a text of its own again, and so do those beside them.
void DivideCards(CPage& page);

}  // namespace OcrExport
