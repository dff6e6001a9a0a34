#include "OcrExport/Page/JoinedLines.h"

#include "OcrExport/Page/Tabs.h"
#include "OcrExport/Page/TextColumns.h"

namespace OcrExport {

namespace {

using VObj::CInterval;
using VObj::CRect;

class CLineSeparator {
public:
    explicit CLineSeparator(CPage& readPage) : page(readPage), columns(FindTextColumns(readPage)) {}

    void Separate() {
        if (columns.empty()) {
            return;
        }
        for (std::size_t i = 0; i < page.blocks.size(); ++i) {
            VObj::CArray<CBlock> parts = Divide(page.blocks[i]);
            if (parts.size() > 1 && std::ranges::all_of(parts, [&](const CBlock& part) { return IsInText(part); })) {
                page.blocks.erase(page.blocks.begin() + static_cast<std::ptrdiff_t>(i--));
                std::ranges::for_each(parts, [&](CBlock& part) { Insert(std::move(part)); });
            }
        }
    }

private:
    CPage& page;
    const VObj::CArray<CInterval> columns;

    /// Whether one column ends between two words, and the next one begins with the second of them.
    bool AreApart(const CWord& word, const CWord& next) const {
        const int32_t near = GetTolerance(page);
        return std::ranges::adjacent_find(columns, [&](const CInterval& column, const CInterval& behind) {
                   return word.rect.right < column.end + near && std::abs(next.rect.left - behind.begin) < near &&
                          2 * (next.rect.left - word.rect.right) > behind.begin - column.end;
               }) != columns.end();
    }

    /// Into a text for each column; none, or one, if it is no such line.
    VObj::CArray<CBlock> Divide(const CBlock& block) const {
        if (!IsRunningText(block) || block.paragraphs.size() > 1 || block.paragraphs.front().lines.size() > 1) {
            return {};
        }
        const CParagraph& paragraph = block.paragraphs.front();
        const std::span<const CWord> words = paragraph.lines.front().words;
        VObj::CArray<CBlock> parts;
        for (std::size_t begin = 0, i = 1; i <= words.size(); ++i) {
            if (i == words.size() || AreApart(words[i - 1], words[i])) {
                CBlock& part = parts.emplace_back(block);
                part.paragraphs = {CutOut(paragraph, words.subspan(begin, i - begin))};
                FitToLines(part);
                begin = i;
            }
        }
        return parts;
    }

    /// Whether the first line of a text goes on with the last one of another: neither leaves room at the column's
    /// edges.
    bool GoesOn(const CInterval& column, const CBlock& above, const CBlock& below) const {
        const int32_t near = GetTolerance(page);
        return above.paragraphs.back().lines.back().rect.right > column.end - near &&
               below.paragraphs.front().lines.front().rect.left < column.begin + near;
    }

    struct CNeighbours {
        VObj::CArray<CBlock>::iterator above;
        VObj::CArray<CBlock>::iterator below;
    };

    /// What stands right above and below a line in its column; the end of the blocks where nothing does.
    CNeighbours FindNeighbours(const CBlock& part) const {
        const CInterval* const column = FindTextColumn(page, columns, part);
        const int32_t height = part.rect.bottom - part.rect.top;
        CNeighbours found{page.blocks.end(), page.blocks.end()};
        for (auto each = page.blocks.begin(); column != nullptr && each != page.blocks.end(); ++each) {
            if (!IsRunningText(*each) || FindTextColumn(page, columns, *each) != column) {
                continue;
            }
            if (std::abs(part.rect.top - each->rect.bottom) < height) {
                found.above = each;
            } else if (std::abs(each->rect.top - part.rect.bottom) < height) {
                found.below = each;
            }
        }
        return found;
    }

    bool IsInText(const CBlock& part) const {
        const CNeighbours neighbours = FindNeighbours(part);
        return neighbours.above != page.blocks.end() || neighbours.below != page.blocks.end();
    }

    void Insert(CBlock part) {
        const CInterval& column = *FindTextColumn(page, columns, part);
        const auto [above, below] = FindNeighbours(part);
        const auto end = page.blocks.end();
        if (above != end && GoesOn(column, *above, part)) {
            part.paragraphs.front().format.goesOn = true;
        }
        if (below != end && GoesOn(column, part, *below)) {
            below->paragraphs.front().format.goesOn = true;
        }
        page.blocks.insert(above != end ? above + 1 : below, std::move(part));
    }
};

}  // namespace

void SeparateJoinedLines(CPage& page) {
    CLineSeparator(page).Separate();
}

}  // namespace OcrExport
