#pragma once

#include "Recognition/Texts/DrawnLetters.h"

namespace Recognition {

/// Tells which words are bold, italic, and of which kind of face, by a network that compares all words of a page: what
/// printers and scanners do to strokes, they do to all of them. Texts must be upright. Without the network, and in
/// scripts that it doesn't know, words stay as they are.
void TellLooks(std::span<TextLayout::CRecognizedText* const> texts, PIX* gray, const CToPage& toPage);

}  // namespace Recognition
