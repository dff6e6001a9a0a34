#pragma once

#include "Recognition/Layout/Tables/Tables.h"

namespace Recognition {

/// The tables of a scan that stand side by side and look like one, as their rows do: their lines and grounds end
/// between them. Answers the table itself where there is only one.
VObj::CArray<CTableGrid> DivideBesideEachOther(CTableGrid grid, PIX* gray, int32_t resolution);

}  // namespace Recognition
