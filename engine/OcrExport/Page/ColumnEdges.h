#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// The same table with room where people will write more. Where nothing shows the edge between two columns, it may lie
/// anywhere between their texts; so it goes to the side where these stand below each other, which then need no indents,
/// and the others can become longer. For the same reason a last column that nobody sees ends later, if there are as
/// many pixels behind it.
CBlock GiveTextsRoom(const CPage& page, CBlock table, int32_t roomBehind);

}  // namespace OcrExport
