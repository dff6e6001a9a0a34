#pragma once

#include <Image/IImage.h>
#include <TextLayout/RecognizedText.h>

/// Recognition reads grey letters, and makes faint ones stronger, so the colours of words and their strokes are
/// measured on the picture that the grey ones came from.
namespace Recognition {

/// Gives the words of a text their colours, and those that were read on an upright picture the width of their strokes.
/// All places are those on the picture; letters from a file reach from the highest to the lowest place of their font.
void MeasureColors(const Image::IImage& picture, bool isFromFile, bool isUpright, TextLayout::CRecognizedText& text);

}  // namespace Recognition
