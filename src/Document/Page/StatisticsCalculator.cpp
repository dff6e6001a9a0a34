/*
 * Walks the text and barcode blocks of a layout and sums their characters, and the suspicious
 * ones, paragraph by paragraph.
 */
#include "Document/Page/StatisticsCalculator.h"

#include "Layout/LayoutSupport.h"

namespace Kavari {

void CStatisticsCalculator::Calculate() {
    charCount = 0;
    suspiciousCharCount = 0;
    CLayoutSupport support;
    for (const IBlock* const block : layout.GetRootContainer().FindBlocks(GetTextAndBarcodeSearchMask())) {
        for (const auto& text : support.GetBlockTexts(block->GetId(), texts)) {
            for (const auto& paragraph : text->GetParagraphs()) {
                Count(*paragraph);
            }
        }
    }
}

void CStatisticsCalculator::Count(const TextLayout::CParagraph& paragraph) {
    // One character is taken off for each line but the first: length 12 in 3 lines adds 12 + 1 - 3
    // = 10.
    charCount += paragraph.GetLength() + 1 - paragraph.GetLineCount();
    for (const auto& run : paragraph.params.GetRuns()) {
        suspiciousCharCount += run.value.isSuspicious ? run.end - run.begin : 0;
    }
}

}  // namespace Kavari
