#pragma once

#include "Recognition/Page/Pix.h"

#include <DocumentProcessing/Blocks.h>

namespace Recognition {

/// Tells whether a mark is set by how much is written inside its frame. The place is that of its block on the page.
void ReadCheckmark(PIX* binary, const VObj::CRect& place, DocumentProcessing::ICheckmarkBlock& block);
/// Remembers how much ink a mark of type 0 has as it stands on this page: that of an empty one, unless the block says
/// that it is set.
void LearnCheckmark(PIX* binary, const VObj::CRect& place, DocumentProcessing::ICheckmarkBlock& block);

}  // namespace Recognition
