#pragma once

#include <Image/IRegion.h>
#include <TextLayout/RecognizedText.h>

#include <span>

namespace Recognition {

/// A text with the region of its block, both on the picture.
struct CTextOfRegion {
    TextLayout::CRecognizedText* text = nullptr;
    const Image::IRegion* region = nullptr;
};

/// Two blocks may have read the same line, as where the upper edge of a table goes through the last line of the text
/// above it. It stays in the one that holds more of it.
void DropLinesReadTwice(std::span<const CTextOfRegion> texts);

}  // namespace Recognition
