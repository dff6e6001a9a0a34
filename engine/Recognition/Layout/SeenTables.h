#pragma once

#include "Recognition/Layout/Tables.h"

namespace Recognition {

/// Tables of a scan that have no upright lines, told by the places of their words, as those of a file are. The shapes
/// are its letters. Only several columns, one of them of numbers, are sure to be no texts side by side.
VObj::CArray<CTableGrid> FindSeenTables(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution);

}  // namespace Recognition
