#pragma once

#include "Recognition/Texts/DrawnLetters.h"

namespace Recognition {

/// The letters of a page look like others of their kind. So those that the recogniser isn't sure of, as in "hor" for
/// "hot", are told by the page's known words, and the figures of numbers and codes by its other numbers. So are those
/// that it is sure of, as in "seripts", where another one makes a word that the dictionary has.
void TellLettersByShape(std::span<TextLayout::CRecognizedText* const> texts, PIX* gray, const CToPage& toPage,
                        const CDictionary& dictionary);

}  // namespace Recognition
