#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// Lines of a text that belong into one table.
struct CAmountRows {
    /// The places of their paragraphs, and that behind them.
    std::size_t begin = 0;
    std::size_t end = 0;
    /// What stands far apart in these lines, each as a text of its own.
    VObj::CArray<CBlock> parts;
};

/// Finds lines that follow each other and end with amounts below each other, as those of a bill or a receipt do. What
/// an item is may stand in a line above its amount.
VObj::CArray<CAmountRows> FindAmountRows(const CPage& page, const CBlock& text);

}  // namespace OcrExport
