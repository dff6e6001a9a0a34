#pragma once

#include "Recognition/Texts/DrawnLetters.h"

namespace Recognition {

/// The signs of a page look like others of their kind, also in size and height above the line. So points that were read
/// as commas are told by the page's other points, and likewise any sign for another.
void TellSignsByShape(std::span<TextLayout::CRecognizedText* const> texts, PIX* gray, const CToPage& toPage);

}  // namespace Recognition
