#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// Footnotes whose marks stand raised in the page's main text go there (`CRun::note`), without their marks; the others
/// stay where they are, and so do notes far above the page's foot.
void AttachNotes(CPage& page);

}  // namespace OcrExport
