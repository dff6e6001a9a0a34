#pragma once

#include "OcrExport/Page/DrawnLines.h"
#include "OcrExport/Page/PageModel.h"
#include "OcrExport/Page/Tabs.h"

namespace OcrExport {

struct CPackedPicture;

/// A logo that stands among the titles, or a drawing behind the page.
struct CTitlePicture {
    /// From the page's corner, in twentieths of a point.
    VObj::CRect place;
    CBackdrop onPicture;
    /// How light its parts are, by which it is known on other pages.
    VObj::CArray<int32_t> shades;
    /// Null until a writer needs it.
    std::shared_ptr<const CPackedPicture> packed = nullptr;
};

/// A line between running titles and the text. Lengths are twentieths of a point.
struct CTitleSeparator {
    /// From the edges of the text; negative where it reaches further.
    int32_t left = 0;
    int32_t right = 0;
    /// To the titles.
    int32_t distance = 0;
    CStroke stroke;
};

/// Its parts stand at tabs where they stand on the page. Lengths are twentieths of a point.
struct CTitleLine : CParagraph {
    VObj::CArray<CTabStop> tabs;
    /// How far it reaches beyond the edges of the text.
    int32_t before = 0;
    int32_t behind = 0;
    /// On the page, if it stands beside others that are lines below each other. Such come first.
    VObj::COptional<VObj::CRect> place;
};

/// A page that has nothing but a table above or below its text.
using CTitleTable = std::shared_ptr<const CPage>;

/// What stands above or below the text of each page.
struct CRunningTitles {
    VObj::CArray<CTitleLine> lines;
    /// From the page's edge, in twentieths of a point.
    int32_t distance = 0;
    /// From line to line; 0 for a single one.
    int32_t lineDistance = 0;
    /// The number that the page has there; -1 for none.
    int32_t pageNumber = -1;
    bool isAbove = false;
    VObj::COptional<CTitleSeparator> separator = {};
    /// The page's, with those above; from its corner, in twentieths of a point.
    VObj::CArray<CPageGround> stripes = {};
    VObj::CArray<CTitlePicture> pictures = {};
    VObj::CArray<CTitleTable> tables = {};

    bool IsEmpty() const { return lines.empty() && stripes.empty() && pictures.empty() && tables.empty(); }
};

/// Tables whose texts are running titles become some of them.
void TakeTitleTables(CPage& page);

/// Logos beside the running titles, outside all text, become some of them, as they are in letterheads.
void TakeTitlePictures(CPage& page);

/// Titles below a logo, or beside texts, become text: word processors begin all text below what stands above it. What
/// stands beside the others outside the text is one of them.
void ReleaseInnerTitles(CPage& page);

/// A line between running titles and the text becomes one of the titles if it is nearer to them, and so do those among
/// them and beyond: word processors have no text there.
void TakeTitleSeparators(CPage& page);

/// The titles of a page between the edges of its text. What programs count by themselves is a run of its own
/// (`CRun::counted`). The file gets so many pages.
CRunningTitles ReadTitles(const CPage& page, bool isAbove, int32_t textLeft, int32_t textRight, int32_t pageCount);

/// That of their lines, in twentieths of a point.
int32_t GetHeight(const CRunningTitles& titles);

/// Those of the last page, and of the one before it, which is on the other side of a sheet.
using CLastTitles = std::array<CRunningTitles, 2>;

/// The titles of one of the last pages once more, with the number that follows, if those of this page say the same: a
/// scan seldom reads a line twice with the same blanks, signs and zeros. The answer is the last one from now on.
CRunningTitles& Repeat(CLastTitles& last, CRunningTitles own);

/// Whether they say the same, but for what programs count.
bool AreAlike(const CRunningTitles& titles, const CRunningTitles& others);

/// The page without them.
CPage WithoutTitles(CPage page);

}  // namespace OcrExport
