#pragma once

#include "Synthesis/DocumentFacts.h"

namespace Synthesis {

/// Gives pages without a resolution the one at which their usual letters are as large as those of other pages, or as
/// the given ones, in points; 0 for none.
void GuessScales(CDocumentFacts& facts, double usualSize);

/// Scans make all letters of a page higher by the same. How wide its texts are tells by how much. Before, letters
/// become no larger than their lines are apart, and faces that are much wider than usual get another font of known
/// width.
void CorrectSizes(CDocumentFacts& facts, const CFontChoice& fonts);

}  // namespace Synthesis
