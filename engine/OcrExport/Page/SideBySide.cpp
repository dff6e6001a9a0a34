#include "OcrExport/Page/SideBySide.h"

#include "OcrExport/Page/AmountRows.h"
#include "OcrExport/Page/Columns.h"
#include "OcrExport/Page/LettersOnGround.h"
#include "OcrExport/Page/Tables.h"

namespace OcrExport {

namespace {

using CBlocks = VObj::CArray<const CBlock*>;
using CEdges = VObj::CArray<int32_t>;
using VObj::CInterval;
using VObj::CRect;

/// Whether a block is a box, maybe empty, in which something is to be written or was.
bool IsField(const CBlock& block) {
    return block.content == EContent::Text && !block.frame.IsEmpty() && !block.IsSideways();
}

/// What texts below each other may have in common, so that they don't stand side by side.
int32_t GetCommonHeight(const CBlock& block) {
    if (IsField(block)) {
        return (block.rect.bottom - block.rect.top) / 8;
    }
    if (block.paragraphs.empty()) {
        return 0;
    }
    const CRect& line = block.paragraphs.front().lines.front().rect;
    return (line.bottom - line.top) / 3;
}

bool IsShortText(const CBlock& block, std::size_t most) {
    std::size_t lineCount = 0;
    std::ranges::for_each(block.paragraphs, [&](const CParagraph& each) { lineCount += each.lines.size(); });
    return (IsPlainText(block) || IsField(block)) && !block.isAside && lineCount <= most;
}

/// Blocks that follow each other, in the order of their tops; what stands side by side is one part.
VObj::CArray<CBlocks> DivideByHeight(CBlocks blocks) {
    std::ranges::stable_sort(blocks, {}, [](const CBlock* block) { return block->rect.top; });
    VObj::CArray<CBlocks> parts;
    int32_t bottom = 0;
    for (const CBlock* const block : blocks) {
        if (parts.empty() || block->rect.top >= bottom - GetCommonHeight(*block)) {
            parts.emplace_back();
            bottom = block->rect.bottom;
        }
        parts.back().push_back(block);
        bottom = std::max(bottom, block->rect.bottom);
    }
    return parts;
}

/// Pictures beside all texts of a part stay where they are, as the sign of a logo does beside its name.
CBlocks WithoutPicturesBeside(CBlocks part) {
    const auto isPicture = [](const CBlock* block) { return block->content == EContent::Picture; };
    CRect texts;
    for (const CBlock* const block : part) {
        if (!isPicture(block)) {
            Unite(texts, block->rect);
        }
    }
    if (!texts.IsEmpty()) {
        std::erase_if(part, [&](const CBlock* block) {
            return isPicture(block) && (block->rect.right <= texts.left || block->rect.left >= texts.right);
        });
    }
    return part;
}

/// As few as can be, so that one lies in each of the gaps, with the outer ones.
CEdges FindEdges(VObj::CArray<CInterval> gaps, int32_t begin, int32_t end) {
    std::ranges::sort(gaps);
    CEdges edges{begin};
    for (auto gap = gaps.begin(); gap != gaps.end();) {
        CInterval common = *gap;
        for (; gap != gaps.end() && gap->begin <= common.end; ++gap) {
            common = {gap->begin, std::min(common.end, gap->end)};
        }
        edges.push_back((common.begin + common.end) / 2);
    }
    edges.push_back(end);
    return edges;
}

/// Divides the place of a table so that each text has a cell of its own, or several.
void MakeGrid(const CBlocks& blocks, CBlock& table) {
    VObj::CArray<CInterval> columnGaps;
    VObj::CArray<CInterval> rowGaps;
    const auto add = [](VObj::CArray<CInterval>& gaps, int32_t end, int32_t next) {
        gaps.push_back({std::min(end, next), std::max(end, next)});
    };
    const auto addEdge = [](VObj::CArray<CInterval>& gaps, int32_t edge, int32_t begin, int32_t end, int32_t near) {
        if (edge - near > begin && edge + near < end) {
            gaps.push_back({edge - near, edge + near});
        }
    };
    for (const CBlock* const block : blocks) {
        const CRect& rect = block->rect;
        if (block->IsLevelLine()) {
            add(rowGaps, rect.top, rect.bottom);
            continue;
        }
        if (IsField(*block)) {  // whose lines stay where they are
            const int32_t near = GetCommonHeight(*block) / 2;
            addEdge(rowGaps, rect.top, table.rect.top, table.rect.bottom, near);
            addEdge(rowGaps, rect.bottom, table.rect.top, table.rect.bottom, near);
            addEdge(columnGaps, rect.left, table.rect.left, table.rect.right, near);
            addEdge(columnGaps, rect.right, table.rect.left, table.rect.right, near);
        }
        for (const CBlock* const other : blocks) {
            const CRect& next = other->rect;
            const int32_t common = std::min(GetCommonHeight(*block), GetCommonHeight(*other));
            if (other->IsLevelLine()) {
                continue;
            }
            if (next.top >= rect.bottom - common) {
                add(rowGaps, rect.bottom, next.top);
            } else if (next.left > rect.left && rect.top < next.bottom - common) {
                add(columnGaps, rect.right, next.left);
            }
        }
    }
    table.columns = FindEdges(std::move(columnGaps), table.rect.left, table.rect.right);
    table.rows = FindEdges(std::move(rowGaps), table.rect.top, table.rect.bottom);
}

/// Which parts something takes, from the first one to that behind it.
CInterval FindParts(const CEdges& edges, int32_t begin, int32_t end, int32_t tolerated) {
    const auto last = static_cast<int32_t>(edges.size()) - 1;
    const auto first = static_cast<int32_t>(std::ranges::upper_bound(edges, begin + tolerated) - edges.begin()) - 1;
    const auto behind = static_cast<int32_t>(std::ranges::lower_bound(edges, end - tolerated) - edges.begin());
    const int32_t from = std::clamp(first, 0, last - 1);
    return {from, std::clamp(behind, from + 1, last)};
}

/// Answers whether each text has its own place.
bool FillCells(const CBlocks& blocks, Kavari::CBlockColor ofDoubts, CBlock& table) {
    for (const CBlock* const block : blocks) {
        if (block->IsLevelLine()) {
            continue;
        }
        const CRect& rect = block->rect;
        const int32_t tolerated = GetCommonHeight(*block);
        const CInterval columns = FindParts(table.columns, rect.left, rect.right, tolerated);
        const CInterval rows = FindParts(table.rows, rect.top, rect.bottom, tolerated);
        CTableCell cell{{columns.begin, rows.begin, columns.end, rows.end}, *block};
        if (std::ranges::any_of(table.cells, [&](const auto& other) { return Touches(cell.grid, other.grid); })) {
            return false;
        }
        if (IsField(*block)) {
            cell.borders.fill(block->hasLines);
            cell.ground = block->ground;
            cell.content.frame = {};
        } else {
            TakeGround(cell, FindGround(block->paragraphs, ofDoubts));
        }
        table.cells.push_back(std::move(cell));
    }
    return true;
}

/// Only cells have borders.
void AddEmptyCells(CBlock& table) {
    const CTableGrid grid(table);
    VObj::CArray<CTableCell> empty;
    for (int32_t row = 0; row < grid.GetRowCount(); ++row) {
        for (int32_t column = 0; column < grid.GetColumnCount(); ++column) {
            if (grid.GetCell(column, row) == nullptr) {
                empty.push_back({{column, row, column + 1, row + 1}, {}});
            }
        }
    }
    std::ranges::move(empty, std::back_inserter(table.cells));
    std::ranges::sort(table.cells, {}, [](const CTableCell& each) { return std::pair(each.grid.top, each.grid.left); });
    for (CTableCell& cell : table.cells) {
        const auto at = [](const CEdges& edges, int32_t place) { return edges[static_cast<std::size_t>(place)]; };
        cell.content.rect = {at(table.columns, cell.grid.left), at(table.rows, cell.grid.top),
                             at(table.columns, cell.grid.right), at(table.rows, cell.grid.bottom)};
    }
}

void DrawBorders(const CBlocks& lines, CBlock& table) {
    for (const CBlock* const line : lines) {
        for (CTableCell& cell : table.cells) {
            const CRect& rect = cell.content.rect;
            const int32_t common = std::min(rect.right, line->rect.right) - std::max(rect.left, line->rect.left);
            const auto isAt = [&](int32_t edge) { return edge >= line->rect.top && edge <= line->rect.bottom; };
            if (line->IsLevelLine() && 2 * common > rect.right - rect.left) {
                cell.borders[TopSide] = cell.borders[TopSide] || (cell.grid.top == 0 && isAt(rect.top));
                cell.borders[BottomSide] = cell.borders[BottomSide] || isAt(rect.bottom);
            }
        }
    }
}

/// Nothing where the texts don't stand side by side, each in its own place, or are those of a drawing.
VObj::COptional<CBlock> MakeTable(const CBlocks& blocks, Kavari::CBlockColor ofDoubts) {
    constexpr std::size_t mostTexts = 500;
    constexpr std::size_t mostColumns = 63;  // of word processors
    if (blocks.size() > mostTexts) {
        return std::nullopt;
    }
    CBlock table;
    table.content = EContent::Table;
    table.hasLines = false;
    std::ranges::for_each(blocks, [&](const CBlock* block) { Unite(table.rect, block->rect); });
    table.onPicture = table.rect;
    MakeGrid(blocks, table);
    if (table.columns.size() < 3 || table.columns.size() > mostColumns + 1 || !FillCells(blocks, ofDoubts, table)) {
        return std::nullopt;
    }
    AddEmptyCells(table);
    DrawBorders(blocks, table);
    return table;
}

bool AreLines(const CBlocks& part) {
    return std::ranges::all_of(part, [](const CBlock* block) { return block->IsLevelLine(); });
}

/// Whether there are texts of a few lines, and nothing else but those that are drawn.
bool AreShortTexts(const CBlocks& part, std::size_t most) {
    const auto isShort = [=](const CBlock* block) { return IsShortText(*block, most); };
    const auto canBe = [=](const CBlock* block) { return isShort(block) || block->IsLevelLine(); };
    return std::ranges::count_if(part, isShort) > 1 && std::ranges::all_of(part, canBe);
}

/// Rows right below each other are one table, with the lines between them.
VObj::CArray<CBlocks> JoinRows(const CPage& page, const VObj::CArray<CBlocks>& parts) {
    constexpr std::size_t mostInCaption = 12;
    const int32_t near = page.resolution / 6;
    const auto getBottom = [](const CBlock* block) { return block->rect.bottom; };
    const auto isPicture = [](const CBlock* block) { return block->content == EContent::Picture; };
    VObj::CArray<CBlocks> rows;
    CBlocks lines;
    int32_t bottom = 0;
    bool isOpen = false;
    bool isBelowPicture = false;
    for (const CBlocks& part : parts) {
        isOpen = isOpen && !part.empty() && part.front()->rect.top - bottom < near;
        if (isOpen && AreLines(part)) {
            lines.insert(lines.end(), part.begin(), part.end());
        } else if (!AreShortTexts(part, isBelowPicture ? mostInCaption : MostShortLines)) {
            isOpen = false;
        } else if (std::exchange(isOpen, true)) {
            rows.back().insert(rows.back().end(), lines.begin(), lines.end());
            rows.back().insert(rows.back().end(), part.begin(), part.end());
            lines.clear();
        } else {
            rows.push_back(part);
            lines.clear();
        }
        bottom = part.empty() ? 0 : (*std::ranges::max_element(part, {}, getBottom))->rect.bottom;
        isBelowPicture = !part.empty() && std::ranges::all_of(part, isPicture);
    }
    return rows;
}

/// Each table stands where the first of its blocks did.
void PutIntoTables(CPage& page, const VObj::CArray<CBlocks>& parts, std::size_t fewestColumns,
                   Kavari::CBlockColor ofDoubts) {
    VObj::CArray<std::pair<CBlocks, CBlock>> tables;
    for (const CBlocks& rows : JoinRows(page, parts)) {
        VObj::COptional<CBlock> table = MakeTable(rows, ofDoubts);
        const bool hasFields = std::ranges::any_of(rows, [](const CBlock* block) { return IsField(*block); });
        if (table && (hasFields || table->columns.size() > fewestColumns)) {
            tables.emplace_back(rows, std::move(*table));
        }
    }
    VObj::CArray<CBlock> blocks;
    for (CBlock& block : page.blocks) {
        const auto table = std::ranges::find_if(
            tables, [&](const auto& each) { return std::ranges::find(each.first, &block) != each.first.end(); });
        if (table == tables.end()) {
            blocks.push_back(std::move(block));
        } else if (&block == std::ranges::min(table->first)) {
            blocks.push_back(std::move(table->second));
        }
    }
    page.blocks = std::move(blocks);
}

/// Whether several lines of a text have a box of their own beside them, as the names of a form's fields.
bool NamesFields(const CBlock& text, const CPage& page) {
    const auto hasField = [&](const CParagraph& paragraph) {
        const CRect& line = paragraph.lines.front().rect;
        const int32_t middle = (line.top + line.bottom) / 2;
        return std::ranges::any_of(page.blocks, [&](const CBlock& block) {
            return IsField(block) && block.rect.top < middle && block.rect.bottom > middle &&
                   block.rect.bottom - block.rect.top < 4 * (line.bottom - line.top) && !Touches(block.rect, text.rect);
        });
    };
    return IsPlainText(text) && std::ranges::count_if(text.paragraphs, hasField) > 1 &&
           std::ranges::all_of(text.paragraphs, [](const CParagraph& each) { return each.lines.size() == 1; });
}

/// Each becomes a text of its own.
void SeparateNames(CPage& page) {
    VObj::CArray<CBlock> blocks;
    for (const CBlock& block : page.blocks) {
        if (!NamesFields(block, page)) {
            blocks.push_back(block);
            continue;
        }
        for (const CParagraph& paragraph : block.paragraphs) {
            CBlock& name = blocks.emplace_back(block);
            name.paragraphs = {paragraph};
            FitToLines(name);
        }
    }
    page.blocks = std::move(blocks);
}

/// Items and sums become tables among the other lines of their text.
void PutAmountsIntoCells(CPage& page, Kavari::CBlockColor ofDoubts) {
    VObj::CArray<CBlock> blocks;
    for (CBlock& block : page.blocks) {
        if (!IsPlainText(block) || block.isAside) {
            blocks.push_back(std::move(block));
            continue;
        }
        std::size_t end = 0;
        const auto addTexts = [&](std::size_t next) {
            if (end < next) {
                CBlock& text = blocks.emplace_back(block);
                text.paragraphs.assign(block.paragraphs.begin() + static_cast<std::ptrdiff_t>(end),
                                       block.paragraphs.begin() + static_cast<std::ptrdiff_t>(next));
                FitToLines(text);
            }
        };
        for (const CAmountRows& rows : FindAmountRows(page, block)) {
            CBlocks parts;
            std::ranges::transform(rows.parts, std::back_inserter(parts), [](const CBlock& part) { return &part; });
            if (VObj::COptional<CBlock> table = MakeTable(parts, ofDoubts)) {
                addTexts(rows.begin);
                blocks.push_back(std::move(*table));
                end = rows.end;
            }
        }
        if (end == 0) {
            blocks.push_back(std::move(block));
        } else {
            addTexts(block.paragraphs.size());
        }
    }
    page.blocks = std::move(blocks);
}

}  // namespace

VObj::COptional<CBlock> MakeTableOfTexts(const CBlocks& texts, Kavari::CBlockColor ofDoubts, std::size_t mostLines) {
    return AreShortTexts(texts, mostLines) ? MakeTable(texts, ofDoubts) : std::nullopt;
}

void PutSideBySideIntoCells(CPage& page, Kavari::CBlockColor ofDoubts) {
    constexpr std::size_t manyColumns = 4;
    PutAmountsIntoCells(page, ofDoubts);
    SeparateNames(page);
    CBlocks all;
    std::ranges::transform(page.blocks, std::back_inserter(all), [](const CBlock& block) { return &block; });
    PutIntoTables(page, DivideByHeight(std::move(all)), manyColumns, ofDoubts);
    VObj::CArray<CBlocks> parts;
    for (const CBand& band : FindBands(page)) {
        for (const CBand::CColumn& column : band.columns) {
            std::ranges::transform(DivideByHeight(column.blocks), std::back_inserter(parts), WithoutPicturesBeside);
            parts.emplace_back();
        }
    }
    PutIntoTables(page, parts, 2, ofDoubts);
}

}  // namespace OcrExport
