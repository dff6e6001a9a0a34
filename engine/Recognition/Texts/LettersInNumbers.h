#pragma once

#include <TextLayout/RecognizedText.h>

#include <span>

namespace Recognition {

/// Zeros that were taken for letters, and letters for zeros, told by the word that they stand in and by those beside
/// it: "$6,ooo" is a price, and "55 o1 60" a part of a telephone number. The texts are those of a page.
void RestoreFiguresOfNumbers(std::span<TextLayout::CRecognizedText* const> texts);

}  // namespace Recognition
