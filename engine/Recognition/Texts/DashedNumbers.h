#pragma once

#include "Recognition/Page/Pix.h"

#include <TextLayout/RecognizedText.h>

namespace Recognition {

/// A number that stands alone between two dashes, as that of a page: "- 8 -". The engine takes the dashes for points,
/// or loses all of it.
struct CDashedNumber {
    VObj::CRect first;
    VObj::CRect number;
    VObj::CRect last;
};

/// Nothing where anything else is on the page.
VObj::COptional<CDashedNumber> FindDashedNumber(PIX* page);

/// The whole line, when the number has been read.
TextLayout::CRecognizedText AddDashes(const CDashedNumber& place, const TextLayout::CRecognizedText& number);

}  // namespace Recognition
