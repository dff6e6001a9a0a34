#pragma once

#include <TextLayout/RecognizedText.h>

#include <span>

namespace Recognition {

/// Of a letter alone in its cell, the engine doesn't know how high its line is: it takes a "g" for an "8", and an "s"
/// for an "S". The cells beside it tell.
void TellLoneLetters(std::span<TextLayout::CRecognizedText* const> cells);

}  // namespace Recognition
