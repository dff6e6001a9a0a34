#pragma once

#include <Image/IImage.h>
#include <TextLayout/RecognizedText.h>

/// Recognition reads grey letters, so the colours of words are measured on the picture that the grey ones came from.
namespace Recognition {

/// Gives the words of a text their colours. All places are those on the picture; letters from a file reach from the
/// highest to the lowest place of their font.
void MeasureColors(const Image::IImage& picture, bool isFromFile, TextLayout::CRecognizedText& text);

}  // namespace Recognition
