#include "OcrExport/Page/ColumnEdges.h"
#include "OcrExport/Page/Tabs.h"
#include "OcrExport/Word/WordWriter.h"

#include <cmath>
#include <limits>

namespace OcrExport {

using Kavari::TRtfExportOptions;
using VObj::CRect;

/// That of a table's lines, which rows need beside their texts.
constexpr int32_t LineWidth = 20;

/// That of the thicker one of the lines above and below a cell.
static int32_t FindLineHeight(const CTableCell& cell, bool hasLines, const CTableLines& lines) {
    int32_t height = 0;
    for (const std::size_t side : {TopSide, BottomSide}) {
        const bool isSeen = hasLines || cell.borders[side];
        height = std::max(height, isSeen ? lines.Get(cell, side).width : 0);
    }
    return height;
}

/// Where texts beside each other in a table have to go: all as far, so that they stay beside each other. Heights are
/// counted from the upper edge of their cells.
class CTextsBeside {
public:
    /// A text can begin at `first`. It reaches from `top` to `bottom`, but can do without `spare` above it.
    void Add(int32_t first, int32_t top, int32_t bottom, int32_t spare) {
        usualShift = std::max(usualShift, first - top);
        leastShift = std::max(leastShift, first - top - spare);
        end = std::max(end, bottom);
    }
    /// How much further down than on the page. They go up again before their cells become higher than they are.
    int32_t FindShift(int32_t height) const {
        return std::max(usualShift - std::max(end + usualShift - height, 0), leastShift);
    }
    int32_t FindHeight(int32_t shift) const { return end + shift; }

private:
    int32_t usualShift = 0;
    int32_t leastShift = std::numeric_limits<int32_t>::min() / 2;
    /// Above the upper edge if the rows above have moved that further down than the text is tall.
    int32_t end = std::numeric_limits<int32_t>::min() / 2;
};

CTableLooks CWordWriter::GetLooks(const CPage& page, const CBlock& table, const CPosition& position) const {
    CTableLooks looks{position};
    looks.hasLines = table.hasLines;
    looks.textEdges = CTextEdges(table);
    const auto hasLine = [](const CTableCell& cell) {
        return std::ranges::find(cell.borders, true) != cell.borders.end();
    };
    if (Has(TRtfExportOptions::KeepTextAndBackgroundColor) && std::ranges::any_of(table.cells, hasLine)) {
        looks.lines = FindTableLines(page, table);
    }
    return looks;
}

/// In usual lines, but a single one can be closer to what is above it.
int32_t CWordWriter::FindEnd(const CPage& page, const CBlock& text) {
    int32_t end = 0;
    for (const CParagraph& paragraph : text.paragraphs) {
        const CMeasures measures = MeasureInFont(page, paragraph);
        const auto lineCount = static_cast<int32_t>(paragraph.lines.size());
        end = std::max(measures.top + lineCount * measures.lineDistance,
                       end + (lineCount == 1 ? FindLeastLineDistance(paragraph) : lineCount * measures.lineDistance));
    }
    return end;
}

/// Moves texts beside each other, with the upper edge of what their cells hold. Answers what they need, in pixels.
int32_t CWordWriter::FitTexts(const CPage& page, const CTableLines& lines, bool hasLines, int32_t height,
                              std::span<CTableCell* const> cells) {
    CTextsBeside texts;
    for (const CTableCell* const cell : cells) {
        const CParagraph& first = cell->content.paragraphs.front();
        const CMeasures measures = MeasureInFont(page, first);
        const int32_t top = page.ToTwips(cell->content.rect.top);
        const int32_t least = FindLeastLineDistance(first) * 113 / 100;  // letters that touch a line are hard to read
        texts.Add(FindLineHeight(*cell, hasLines, lines), measures.top - top, FindEnd(page, cell->content) - top,
                  first.lines.size() == 1 ? std::max(measures.lineDistance - least, 0) : 0);
    }
    const int32_t shift = texts.FindShift(page.ToTwips(height));
    for (CTableCell* const cell : cells) {
        cell->content.rect.top -= page.ToPixels(shift);
    }
    return page.ToPixels(texts.FindHeight(shift));
}

/// What the texts or lines of a row take beyond its height, the rows below it give back as far as they can, so that the
/// table stays as long as it is on the page.
void CWordWriter::FitRows(const CPage& page, const CTableLines& lines, CBlock& table) {
    // By the edges where they end and begin.
    VObj::CArray<std::map<int32_t, VObj::CArray<CTableCell*>>> texts(table.rows.size());
    for (CTableCell& cell : table.cells) {
        if (IsPlainText(cell.content)) {
            texts[static_cast<std::size_t>(cell.grid.bottom)][cell.grid.top].push_back(&cell);
        }
    }
    const auto getEdge = [&](int32_t row) { return table.rows[static_cast<std::size_t>(row)]; };
    for (std::size_t row = 1; row < table.rows.size(); ++row) {
        int32_t& bottom = table.rows[row];
        bottom = std::max(bottom, table.rows[row - 1]);
        for (const auto& [first, cells] : texts[row]) {
            const int32_t top = getEdge(first);
            std::ranges::for_each(cells, [&](CTableCell* cell) { cell->content.rect.top = top; });
            bottom = std::max(bottom, top + FitTexts(page, lines, table.hasLines, bottom - top, cells));
        }
    }
    for (CTableCell& cell : table.cells) {
        cell.content.rect.top = IsPlainText(cell.content) ? cell.content.rect.top : getEdge(cell.grid.top);
        cell.content.rect.bottom = getEdge(cell.grid.bottom);
    }
}

/// How much higher a table becomes than it is on the page, with what is written behind it; 0 for other blocks.
int32_t CWordWriter::FindGrowth(const CPage& page, const CBlock& block) {
    if (block.rows.empty()) {
        return 0;
    }
    CBlock table = block;
    FitRows(page, {}, table);
    return page.ToTwips(table.rows.back() - block.rows.back()) + GetRoomBehindTable();
}

/// Its columns and rows get their sizes here, when all of its rows are known.
void CWordWriter::AddRoomyTable(const CPage& page, const CBlock& block, CTableLooks looks, double scale) {
    CBlock table = GiveTextsRoom(page, block, looks.place ? 0 : page.ToPixels(looks.right));
    FitRows(page, looks.lines, table);
    looks.left -= page.ToTwips(block.columns.front() - table.columns.front());
    for (std::size_t i = 1; i < table.rows.size(); ++i) {
        looks.heights.push_back(std::max(page.ToTwips(table.rows[i] - table.rows[i - 1]), 1));
    }
    looks.padding = FindPadding(page, table);
    for (const int32_t width : GetColumnWidths(page, table)) {
        looks.widths.push_back(std::max(static_cast<int32_t>(std::lround(width * scale)), 1));
    }
    AddTable(page, table, looks);
}

/// A picture that doesn't fill its cell stands there as on the page.
void CWordWriter::AddPictureInside(const CPage& page, const CTableLooks& looks, const CBlock& content, int32_t width) {
    CBlock picture = content;
    picture.rect = content.frame;
    const int32_t roomAbove =
        page.ToTwips(std::min(content.frame.top - content.rect.top,
                              content.rect.bottom - content.rect.top - content.frame.bottom + content.frame.top));
    int32_t bottom = 0;
    AddGap(roomAbove, bottom);
    const int32_t left = page.ToTwips(content.frame.left - content.rect.left) - looks.padding;
    AddNonText(page, picture, width - 2 * looks.padding, {std::nullopt, std::max(left, 0)});
}

/// Where places count, texts stand in their cells as on the page.
void CWordWriter::AddCellContent(const CPage& page, const CTableLooks& looks, const CTableCell& cell, int32_t width) {
    const CBlock& content = cell.content;
    if (content.content == EContent::Picture && !content.frame.IsEmpty()) {
        AddPictureInside(page, looks, content, width);
    } else if (content.content == EContent::Picture) {
        // One that fills its cell becomes a little smaller, or its line would make the rows higher.
        const CRect rect = page.ToTwips(content.rect);
        const int32_t height = std::max(rect.bottom - rect.top, 1);
        const int32_t room = std::max(height - 6 * LineWidth, height / 2);
        const auto smaller = static_cast<int32_t>(int64_t{rect.right - rect.left} * room / height);
        AddNonText(page, content, std::min(width - 2 * looks.padding, smaller), {});
    } else if (content.paragraphs.empty()) {
        constexpr int32_t usualDistance = 240;  // unless that makes its row higher, with the lines above and below
        const int32_t room = page.ToTwips(content.rect.bottom - content.rect.top) -
                             2 * std::max(FindLineHeight(cell, looks.hasLines, looks.lines), LineWidth);
        CParagraphLooks empty;
        empty.lineDistance = IsPlain() ? 0 : std::clamp(room, 1, usualDistance);
        AddParagraph({}, empty);
    } else if (HasPlaces(params) && !content.IsSideways()) {
        const int32_t padding = page.ToPixels(looks.padding);
        const int32_t shift = looks.textEdges.FindShift(page, cell);
        const auto besideLine = [&](std::size_t side) {
            const bool isSeen = looks.hasLines || cell.borders[side] || cell.ground != Kavari::NoColor;
            return isSeen ? std::max(page.resolution / 36 - padding, 0) : 0;
        };
        const CBand::CColumn column{content.rect.left + padding + shift,
                                    content.rect.right - padding + shift,
                                    {},
                                    besideLine(RightSide),
                                    besideLine(LeftSide)};
        int32_t bottom = page.ToTwips(content.rect.top) + FindLineHeight(cell, looks.hasLines, looks.lines);
        for (const CParagraph& paragraph : content.paragraphs) {
            const TextLayout::CCharParams& last = paragraph.runs.back().params;
            const int32_t lean = last.isItalic ? last.size / 12 : 0;  // some programs want room for it, too
            const int32_t room = width - 2 * looks.padding - (looks.hasLines ? 2 * LineWidth : 0) -
                                 FindIndent(page, paragraph, column.left, column.right) - lean;
            // Programs measure a little differently, and break a word for a hair's breadth.
            const int32_t own = room * 49 / 50 - GetRoomOfBlanks(page, paragraph);
            AddColumnParagraph(page, Condense(page, paragraph, own), column, bottom);
        }
    } else {
        for (const CParagraph& paragraph : content.paragraphs) {
            CParagraphLooks own = GetLooks(paragraph);
            own.indent = own.firstLineIndent = 0;
            AddParagraph(paragraph, own);
        }
    }
}

}  // namespace OcrExport
