#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// A large letter at the beginning of a text, as high as the lines beside it.
struct CInitial {
    CRun run;
    VObj::CRect rect;
    int32_t lineCount = 0;
};

/// Takes it from its paragraph, which is then one of usual letters.
VObj::COptional<CInitial> TakeInitial(CParagraph& paragraph);
/// With an initial, its first run, that is as large as the letters behind it.
CParagraph WithSmallInitial(CParagraph paragraph);

}  // namespace OcrExport
