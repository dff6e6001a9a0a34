#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// The colour that all of the paper has behind texts, pictures and boxes; none for white paper, nor for what a scan
/// makes of it.
Kavari::CBlockColor FindPageGround(const CPage& page);

}  // namespace OcrExport
