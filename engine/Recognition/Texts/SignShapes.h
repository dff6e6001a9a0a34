#pragma once

#include "Recognition/Page/Pix.h"

#include <TextLayout/RecognizedText.h>

#include <functional>
#include <span>

namespace Recognition {

/// Where a place of a text lies on the page that it was read from.
using CToPage = std::function<VObj::CRect(const VObj::CRect&)>;

/// The signs of a page look like others of their kind, also in size and height above the line. So points that were read
/// as commas are told by the page's other points, and likewise any sign for another.
void TellSignsByShape(std::span<TextLayout::CRecognizedText* const> texts, PIX* gray, const CToPage& toPage);

}  // namespace Recognition
