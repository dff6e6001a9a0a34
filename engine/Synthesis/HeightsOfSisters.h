#pragma once

#include "Synthesis/DocumentFacts.h"

namespace Synthesis {

/// Lines that touch what is drawn beside them, or lost part of their letters, seem higher or lower than they are. Where
/// the texts around one have letters as wide and as thick as its own, it is as high as most of them. So are all
/// lines of receipts that nearly are.
void TakeHeightsOfSisters(CDocumentFacts& facts);

}  // namespace Synthesis
