#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// Finds the boxes of one colour that nothing stands on, beside, above or below all text: tabs and stripes at the edges
/// of the paper, bars in its foot.
VObj::CArray<CPageGround> FindStripes(const CPage& page);

}  // namespace OcrExport
