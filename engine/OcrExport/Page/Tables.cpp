#include "OcrExport/Page/Tables.h"

#include "OcrExport/Page/Measures.h"
#include "OcrExport/Page/Paper.h"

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

VObj::CArray<int32_t> GetColumnWidths(const CPage& page, const CBlock& table) {
    VObj::CArray<int32_t> widths;
    for (std::size_t i = 1; i < table.columns.size(); ++i) {
        widths.push_back(std::max(page.ToTwips(table.columns[i] - table.columns[i - 1]), 1));
    }
    if (!table.hasLines && !widths.empty()) {
        widths.back() += widths.back() / 50 + 60;
    }
    return widths;
}

int32_t FindPadding(const CPage& page, const CBlock& table) {
    int32_t padding = page.resolution / 12;
    for (const CTableCell& cell : table.cells) {
        const VObj::CRect& rect = cell.content.rect;
        for (const CParagraph& paragraph : cell.content.paragraphs) {
            for (const CLine& line : paragraph.lines) {
                padding = std::min({padding, line.rect.left - rect.left, rect.right - line.rect.right});
            }
        }
    }
    return std::max(page.ToTwips(padding), 0);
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

static VObj::CArray<VObj::CUnicodeString> GetRowTexts(const CBlock& table, int32_t row) {
    VObj::CArray<VObj::CUnicodeString> texts;
    CTableGrid(table).ForEachCell(row, [&](const CTableCell& cell, int32_t, int32_t, bool beginsHere) {
        texts.push_back(beginsHere ? VObj::JoinStrings(cell.content.paragraphs, u" ",
                                                       [](const CParagraph& p) { return p.GetText(); })
                                   : VObj::CUnicodeString());
    });
    return texts;
}

/// A scan may read a word of a table's head in two ways. Numbers are never the same by chance.
static bool IsReadAlike(const VObj::CUnicodeString& text, const VObj::CUnicodeString& other) {
    constexpr VObj::CUnicodeStringView digits = u"0123456789";
    if (text == other || text.find_first_of(digits) != text.npos || other.find_first_of(digits) != other.npos) {
        return text == other;
    }
    const auto begin = std::ranges::mismatch(text, other).in1 - text.begin();
    const auto end = std::mismatch(text.rbegin(), text.rend(), other.rbegin(), other.rend()).first - text.rbegin();
    return 4 * (begin + end) >= 3 * static_cast<std::ptrdiff_t>(std::max(text.size(), other.size()));
}

VObj::COptional<int32_t> FindRepeatedRows(const CBlock& above, const CBlock& table) {
    if (above.content != EContent::Table || table.content != EContent::Table || above.hasLines != table.hasLines ||
        above.columns.size() != table.columns.size() || table.columns.size() < 3) {
        return std::nullopt;
    }
    const auto isRepeated = [&](int32_t row) {
        const auto texts = GetRowTexts(above, row);
        const auto others = GetRowTexts(table, row);
        std::size_t equal = 0;
        std::size_t empty = 0;
        for (std::size_t i = 0; i < texts.size() && texts.size() == others.size(); ++i) {
            equal += IsReadAlike(texts[i], others[i]) ? 1 : 0;
            empty += texts[i].empty() && others[i].empty() ? 1 : 0;
        }
        return equal > empty && equal == texts.size();
    };
    const auto rows = static_cast<int32_t>(std::min(above.rows.size(), table.rows.size())) - 1;
    int32_t repeated = 0;
    while (repeated < rows && isRepeated(repeated)) {
        ++repeated;
    }
    if (repeated + 1 == std::ssize(table.rows)) {
        return std::nullopt;  // the same page once more
    }
    const int32_t width = table.columns.back() - table.columns.front();
    const auto hasSameEdge = [&](std::size_t i) {
        return std::abs(table.columns[i] - table.columns.front() - above.columns[i] + above.columns.front()) <
               width / 25;
    };
    bool hasSameEdges = true;
    for (std::size_t i = 0; i < table.columns.size(); ++i) {
        hasSameEdges = hasSameEdges && hasSameEdge(i);
    }
    return repeated > 0 || hasSameEdges ? VObj::COptional<int32_t>(repeated) : std::nullopt;
}

bool CanWait(const CBlock& table) {
    return table.content == EContent::Table && std::ranges::all_of(table.cells, [](const CTableCell& cell) {
               return cell.content.content != EContent::Picture &&
                      std::ranges::all_of(cell.content.paragraphs, [](const CParagraph& paragraph) {
                          return std::ranges::all_of(paragraph.runs, [](const CRun& run) {
                              return run.params.backgroundColor == Kavari::NoColor;
                          });
                      });
           });
}

void AddRows(CBlock& above, const CBlock& table, int32_t firstRow) {
    const auto rowCount = static_cast<int32_t>(above.rows.size()) - 1;
    CBlock moved = table;
    MoveBlocks(std::span(&moved, 1), above.columns.front() - table.columns.front(),
               above.rows.back() - table.rows[static_cast<std::size_t>(firstRow)]);
    above.rows.insert(above.rows.end(), moved.rows.begin() + firstRow + 1, moved.rows.end());
    above.rect.bottom = above.rows.back();
    for (CTableCell& cell : moved.cells) {
        if (cell.grid.top >= firstRow) {
            cell.grid.top += rowCount - firstRow;
            cell.grid.bottom += rowCount - firstRow;
            above.cells.push_back(std::move(cell));
        }
    }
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
