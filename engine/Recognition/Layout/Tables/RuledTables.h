#pragma once

#include "Recognition/Layout/Tables/Tables.h"
#include "Recognition/Layout/Words/Pieces.h"

namespace Recognition {

/// Tables of a scan that only have lines across: several below each other that begin and end together, with texts in
/// columns between them. The words are those of the page.
VObj::CArray<CTableGrid> FindRuledTables(const CPieces& words, const CLinedTables& drawn, int32_t resolution);

}  // namespace Recognition
