#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// A photo, a box or a large quotation may cut into columns of running text. It then becomes one of the page's floating
/// things, and the lines beside it get the room that they would have without it, so that each column is one text. A
/// page without such columns stays as it is.
void TakeFromColumns(CPage& page);

}  // namespace OcrExport
