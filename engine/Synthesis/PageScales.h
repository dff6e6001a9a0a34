#pragma once

#include "Synthesis/DocumentFacts.h"

namespace Synthesis {

/// Gives pages without a resolution the one at which their usual letters are as large as those of other pages, or as
/// the given ones, in points; 0 for none.
void GuessScales(CDocumentFacts& facts, double usualSize);

/// Scans make all letters of a page higher by the same. How wide its texts are tells by how much.
/// Faces that are much wider than usual get another font of known width before.
void CorrectSizes(CDocumentFacts& facts, const CFontChoice& fonts);

}  // namespace Synthesis
