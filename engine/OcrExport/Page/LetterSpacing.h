#pragma once

#include "Text/PlacedText.h"

namespace OcrExport {

/// Letters that a designer has set apart, as in most letterheads, get the spacing that they have on the page, unless
/// somebody has said himself how far they stand apart. The text must run to the right.
void SpaceLetters(TextLayout::CPlacedText& text, bool hasFileFonts, int32_t resolution);

}  // namespace OcrExport
