#pragma once

#include "Drawings/Places.h"
#include "Pdf/PageContent.h"

namespace PdfService {

/// A letter on a page, in points.
struct CSeenLetter {
    char32_t code = 0;
    CPlace place;
};

/// The boxes to tick that a page only draws, beside what they are for. Most forms on paper have them.
std::vector<CTickBox> FindDrawnTickBoxes(const std::vector<CDrawnShape>& shapes,
                                         const std::vector<CSeenLetter>& letters);

}  // namespace PdfService
