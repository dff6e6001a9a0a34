#pragma once

#include <TextLayout/RecognizedText.h>

#include <span>

namespace Recognition {

/// Letters, figures and marks that look alike, as "I", "l" and "1", told by what stands around them: the numbers of
/// lists and of contents grow, and a page spells its names in one way. The texts are those of a page, in their order.
void TellLookAlikes(std::span<TextLayout::CRecognizedText* const> texts);

}  // namespace Recognition
