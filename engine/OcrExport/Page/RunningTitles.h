#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// What stands above or below the text of each page.
struct CRunningTitles {
    /// A tab leads to the middle of a line, the next one to its end.
    VObj::CArray<CParagraph> lines;
    /// From the page's edge, in twentieths of a point.
    int32_t distance = 0;
    /// The number that the page has there; -1 for none.
    int32_t pageNumber = -1;
};

/// The titles of a page between the edges of its text. Lone numbers are marked as such (`CRun::isPageNumber`), if
/// wanted: a format that counts pages writes its own.
CRunningTitles ReadTitles(const CPage& page, bool isAbove, int32_t textLeft, int32_t textRight, bool marksNumbers);

/// The page without them.
CPage WithoutTitles(CPage page);

}  // namespace OcrExport
