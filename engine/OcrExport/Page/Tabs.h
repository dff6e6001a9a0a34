#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

struct CTabStop {
    /// Which part of the text behind the tab stands there: "left", "center" or "right", as office formats say.
    std::string_view kind;
    /// In twentieths of a point.
    int32_t position = 0;
};

/// Puts tabs between words that stand far apart in a paragraph of one line, as on forms and price lists. Positions are
/// counted from a place on the page; there are none for other paragraphs.
VObj::CArray<CTabStop> AddTabs(const CPage& page, CParagraph& paragraph, int32_t left);

}  // namespace OcrExport
