#include "OcrExport/Page/Cards.h"

#include "OcrExport/Page/DrawnLines.h"
#include "OcrExport/Page/PageColors.h"

namespace OcrExport {

using VObj::CRect;

/// How many boxes there are around a part of a table from its first row to the last.
static std::ptrdiff_t CountBoxesIn(const CPage& page, const CPageColors& colors, const CBlock& table) {
    const int32_t near = page.resolution / 12;
    return std::ranges::count_if(page.blocks, [&](const CBlock& block) {
        const CRect& line = block.rect;
        const bool isAbove = block.IsLevelLine() && line.top < table.rect.top + near &&
                             line.bottom > table.rect.top - page.resolution && line.left < table.rect.right &&
                             line.right > table.rect.left;
        const bool isAroundAll = line.left < table.rect.left + near && line.right > table.rect.right - near;
        return isAbove && !isAroundAll && std::ranges::any_of(FindFrames(page, colors, line), [&](const CRect& frame) {
                   return frame.bottom > table.rect.bottom - near;
               });
    });
}

static bool AreCards(const CPage& page, const CPageColors& colors, const CBlock& block) {
    const auto isText = [](const CTableCell& cell) {
        return cell.content.content == EContent::Text && !cell.content.IsSideways() && cell.GetColumnCount() == 1;
    };
    return block.content == EContent::Table && !block.hasLines && std::ranges::all_of(block.cells, isText) &&
           CountBoxesIn(page, colors, block) > 1;
}

void DivideCards(CPage& page) {
    const CPageColors colors(page);
    VObj::CArray<CBlock> blocks;
    for (const CBlock& block : page.blocks) {
        if (!AreCards(page, colors, block)) {
            blocks.push_back(block);
            continue;
        }
        for (int32_t column = 0; column + 1 < std::ssize(block.columns); ++column) {
            CBlock card;
            for (const CTableCell& cell : block.cells) {
                if (cell.grid.left == column && card.paragraphs.empty()) {
                    card = cell.content;
                } else if (cell.grid.left == column) {
                    std::ranges::copy(cell.content.paragraphs, std::back_inserter(card.paragraphs));
                }
            }
            if (!card.paragraphs.empty()) {
                FitToLines(card);
                blocks.push_back(std::move(card));
            }
        }
    }
    page.blocks = std::move(blocks);
}

}  // namespace OcrExport
