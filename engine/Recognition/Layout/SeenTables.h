#pragma once

#include "Recognition/Layout/FileLines.h"

namespace Recognition {

/// Tables of a scan that have no upright lines, told by the places of their words, as those of a file are. The parts
/// are those of its lines with much room between them. Only several columns, one of them of numbers or all of a few
/// short lines, are sure to be no columns of the page.
VObj::CArray<CTableGrid> FindSeenTables(const CPieces& parts, int32_t resolution);

}  // namespace Recognition
