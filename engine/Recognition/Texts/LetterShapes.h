#pragma once

#include "Recognition/Texts/DrawnLetters.h"

namespace Recognition {

/// The letters of a page look like others of their kind. So those that the recogniser isn't sure of, as in "hor" for
/// "hot", are told by the page's known words, and the figures of numbers and codes by its other numbers.
void TellLettersByShape(std::span<TextLayout::CRecognizedText* const> texts, PIX* gray, const CToPage& toPage);

}  // namespace Recognition
