#pragma once

#include "OcrExport/Page/PageModel.h"

#include <Export/PageParams.h>

/// How large the pages of a file are. Sizes of paper are in twentieths of a point.
namespace OcrExport {

/// A page's own size, as it is on its scan.
VObj::CSize GetOwnPaper(VObj::CSize pixels, int32_t resolution);

/// Whether paper is sold in that size, standing or lying.
bool IsUsualPaper(VObj::CSize size);

/// With all that they hold.
void MoveBlocks(std::span<CBlock> blocks, int32_t x, int32_t y);

class CPaperChooser {
public:
    /// Whether the sizes of all pages decide on that of each.
    static bool NeedsAllPages(const Export::CPaper& paper);

    /// Without `all` the sizes are only asked of each page.
    CPaperChooser(const Export::CPaper& wantedPaper, const VObj::CArray<VObj::CSize>& all);

    /// A page that its picture fills keeps the size of its scan exactly; others get that of the paper that was scanned.
    VObj::CSize Choose(const CPage& page, bool isFilled) const;

private:
    const Export::CPaper paper;
    VObj::COptional<VObj::CSize> common;
    VObj::COptional<bool> isWide;

    VObj::CSize Settle(VObj::CSize size) const;
};

/// Scales a page down into its paper, if it is larger, and puts it in the middle of it. What flows only gets to know
/// the paper.
void FitIntoPaper(CPage& page, VObj::CSize paper, bool hasPlaces);

}  // namespace OcrExport
