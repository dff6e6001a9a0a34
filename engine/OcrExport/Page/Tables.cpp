#include "OcrExport/Page/Tables.h"

#include "OcrExport/Page/Measures.h"

#include <set>

namespace OcrExport {

Kavari::CBlockColor FindGround(std::span<const CParagraph> paragraphs, Kavari::CBlockColor ofDoubts) {
    std::set<Kavari::CBlockColor> grounds;
    for (const CParagraph& paragraph : paragraphs) {
        for (const CRun& run : paragraph.runs) {
            if (!VObj::Trim(run.text).empty()) {
                grounds.insert(run.params.backgroundColor);
            }
        }
    }
    return grounds.size() == 1 && *grounds.begin() != ofDoubts ? *grounds.begin() : Kavari::NoColor;
}

/// What the texts of the last column leave free in it.
static int32_t FindLastRoom(const CPage& page, const CBlock& table) {
    int32_t room = page.size.width;
    for (const CTableCell& cell : table.cells) {
        if (cell.grid.right + 1 == std::ssize(table.columns)) {
            ForEachLine(std::span(&cell.content, 1), [&](const CLine& line, const CBlock& own) {
                room = std::min(room, own.rect.right - own.rect.left - line.rect.right + line.rect.left);
            });
        }
    }
    return page.ToTwips(room);
}

VObj::CArray<int32_t> GetColumnWidths(const CPage& page, const CBlock& table) {
    VObj::CArray<int32_t> widths;
    for (std::size_t i = 1; i < table.columns.size(); ++i) {
        widths.push_back(std::max(page.ToTwips(table.columns[i] - table.columns[i - 1]), 1));
    }
    if (!table.hasLines && !widths.empty()) {
        const int32_t spare = widths.back() / 50 + 60;
        widths.back() += std::max(spare - FindLastRoom(page, table), 0);
    }
    return widths;
}

int32_t FindPadding(const CPage& page, const CBlock& table) {
    int32_t padding = page.resolution / 12;
    int32_t readable = page.resolution / 25;
    ForEachLine(std::span(&table, 1), [&](const CLine& line, const CBlock& cell) {
        const int32_t atLeft = line.rect.left - cell.rect.left;
        const int32_t atRight = cell.rect.right - line.rect.right;
        const int32_t spare = (line.rect.right - line.rect.left) / 40;  // or letters of another font would break
        padding = std::min({padding, atLeft, atRight});
        readable = std::min(readable, (atLeft + atRight - spare) / 2);
    });
    return std::max(page.ToTwips(std::max(padding, readable)), 0);
}

static int32_t GetTextEdge(const CTableCell& cell) {
    const CParagraph& first = cell.content.paragraphs.front();
    const VObj::CRect& line = first.lines.front().rect;
    return first.format.alignment == TextLayout::EAlignment::Right ? line.right : line.left;
}

static std::pair<int32_t, TextLayout::EAlignment> GetTextColumn(const CTableCell& cell) {
    const TextLayout::EAlignment alignment = cell.content.paragraphs.front().format.alignment;
    return {alignment == TextLayout::EAlignment::Right ? cell.grid.right : cell.grid.left, alignment};
}

CTextEdges::CTextEdges(const CBlock& table) {
    for (const CTableCell& cell : table.cells) {
        if (!cell.content.paragraphs.empty() && GetTextColumn(cell).second != TextLayout::EAlignment::Center) {
            edges[GetTextColumn(cell)].push_back(GetTextEdge(cell));
        }
    }
    for (auto& [column, places] : edges) {
        std::ranges::sort(places);
    }
}

int32_t CTextEdges::FindShift(const CPage& page, const CTableCell& cell) const {
    const auto column = edges.find(GetTextColumn(cell));
    if (column == edges.end()) {
        return 0;
    }
    const int32_t shift = GetTextEdge(cell) - column->second[column->second.size() / 2];
    return std::abs(shift) < page.resolution / 25 ? shift : 0;
}

int32_t FindIndent(const CPage& page, const CParagraph& paragraph, int32_t left, int32_t right) {
    using TextLayout::EAlignment;
    const VObj::CRect rect = Measure(page, paragraph).rect;
    const EAlignment alignment = paragraph.format.alignment;
    const int32_t indent = alignment == EAlignment::Left    ? rect.left - left
                           : alignment == EAlignment::Right ? right - rect.right
                                                            : 0;
    return std::max(page.ToTwips(indent), 0);
}

}  // namespace OcrExport
