#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// Names below each other with a text beside each, as in a CV or a form, become the rows of a table without lines: as
/// columns of the page, a line more in one of them would move all that follows away from what it belongs to. Such names
/// end at the right of their column, or with a colon, or are much shorter than the texts, as years are.
void PutNamedEntriesIntoCells(CPage& page, Kavari::CBlockColor ofDoubts);

}  // namespace OcrExport
