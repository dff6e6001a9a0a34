#include "OcrExport/Page/ColumnEdges.h"

#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/Measures.h"
#include "OcrExport/Page/Tables.h"

#include <limits>

namespace OcrExport {

namespace {

using TextLayout::EAlignment;
using VObj::CRect;

/// Those that stand in a column, and end or begin at one edge of it.
class CColumnTexts {
public:
    void Add(const CTableCell& cell) {
        isFixed = isFixed || cell.content.IsSideways() || cell.content.content == EContent::Picture;
        for (const CParagraph& paragraph : cell.content.paragraphs) {
            const EAlignment alignment = paragraph.format.alignment;
            isFixed = isFixed || alignment == EAlignment::Center || IsRightToLeft(paragraph);
            ++(alignment == EAlignment::Right ? countAtRight : countAtLeft);
            CRect text;
            std::ranges::for_each(paragraph.lines, [&](const CLine& line) { Unite(text, line.rect); });
            Unite(rect, text);
            latestEnd = std::min(latestEnd, text.left + FindMostWidth(paragraph));
        }
    }

    /// Whether there are any, and all stay where they are when the edge moves.
    bool CanMoveEdge() const { return !isFixed && countAtLeft + countAtRight > 0; }
    bool AreAtRight() const { return countAtRight > countAtLeft; }
    const CRect& GetRect() const { return rect; }
    /// With a later end, lines would break elsewhere.
    int32_t GetLatestEnd() const { return latestEnd; }

private:
    CRect rect;
    int32_t latestEnd = std::numeric_limits<int32_t>::max() / 2;
    int32_t countAtLeft = 0;
    int32_t countAtRight = 0;
    bool isFixed = false;
};

/// Whether a line or another ground shows where a cell ends and the next one begins.
bool IsEdgeSeen(const CTableCell* cell, const CTableCell* next) {
    return cell == nullptr || next == nullptr || cell->borders[RightSide] || next->borders[LeftSide] ||
           cell->ground != next->ground;
}

/// How far before a column's texts its edge is, in pixels: as far as any text from its edge, or more if others could
/// then touch them. An indent of two whole millimetres makes up for that.
int32_t FindDistance(const CPage& page, int32_t padding) {
    constexpr int32_t least = 50;
    constexpr int32_t indent = 2 * 57;
    return padding >= least ? page.ToPixels(padding) : page.ToPixels(padding + indent) + 1;
}

/// Where the edge before a column is best, which is at `own` now.
int32_t FindEdge(const CPage& page, const CTableGrid& grid, int32_t padding, int32_t column, int32_t own) {
    CColumnTexts before;
    CColumnTexts behind;
    for (int32_t row = 0; row < grid.GetRowCount(); ++row) {
        const CTableCell* const cell = grid.GetCell(column - 1, row);
        const CTableCell* const next = grid.GetCell(column, row);
        if (cell != nullptr && cell == next) {
            continue;
        }
        if (IsEdgeSeen(cell, next)) {
            return own;
        }
        before.Add(*cell);
        behind.Add(*next);
    }
    const int32_t gap = behind.GetRect().left - before.GetRect().right;
    if (!before.CanMoveEdge() || !behind.CanMoveEdge() || gap <= 0) {
        return own;
    }
    const int32_t beside = std::min(page.ToPixels(padding), gap / 2);
    const int32_t begin = before.GetRect().right + beside;
    const int32_t end = behind.GetRect().left - FindDistance(page, padding);
    if (before.AreAtRight()) {
        return behind.AreAtRight() ? begin : std::clamp(own, begin, behind.GetRect().left - beside);
    }
    if (begin >= end) {
        return std::clamp(own, begin, behind.GetRect().left - beside);
    }
    // Words become longer sooner than figures, which keep as much room again as they need.
    const int32_t latest = behind.AreAtRight() ? end - (behind.GetRect().right - behind.GetRect().left) : end;
    return std::max(std::max(own, begin), std::min(latest, before.GetLatestEnd()));
}

/// Texts of the first column begin where those above the table do, if nothing shows where the cells begin.
int32_t FindFirstEdge(const CPage& page, const CBlock& table, int32_t padding) {
    int32_t textLeft = table.columns.back();
    for (const CTableCell& cell : table.cells) {
        if (cell.grid.left > 0) {
            continue;
        }
        if (cell.ground != Kavari::NoColor || std::ranges::find(cell.borders, true) != cell.borders.end()) {
            return table.columns.front();
        }
        ForEachLine(std::span(&cell.content, 1),
                    [&](const CLine& line, const CBlock&) { textLeft = std::min(textLeft, line.rect.left); });
    }
    return std::min(table.columns.front(), textLeft - page.ToPixels(padding));
}

/// Where the last column can end, if nothing shows that it does.
int32_t FindLastEdge(const CPage& page, const CBlock& table, int32_t roomBehind) {
    CColumnTexts texts;
    for (const CTableCell& cell : table.cells) {
        if (cell.ground != Kavari::NoColor || std::ranges::find(cell.borders, true) != cell.borders.end()) {
            return table.columns.back();
        }
        if (cell.grid.right + 1 == std::ssize(table.columns)) {
            texts.Add(cell);
        }
    }
    const int32_t latest = std::min(table.columns.back() + roomBehind, texts.GetLatestEnd() + page.resolution / 12);
    return texts.CanMoveEdge() && !texts.AreAtRight() ? std::max(latest, table.columns.back()) : table.columns.back();
}

}  // namespace

CBlock GiveTextsRoom(const CPage& page, CBlock table, int32_t roomBehind) {
    const auto columnCount = static_cast<int32_t>(table.columns.size()) - 1;
    if (table.hasLines || columnCount < 1) {
        return table;
    }
    const CTableGrid grid(table);
    const int32_t padding = FindPadding(page, table);
    VObj::CArray<int32_t> edges = table.columns;
    for (int32_t column = 1; column < columnCount; ++column) {
        int32_t& edge = edges[static_cast<std::size_t>(column)];
        edge = FindEdge(page, grid, padding, column, edge);
    }
    edges.front() = FindFirstEdge(page, table, padding);
    edges.back() = FindLastEdge(page, table, roomBehind);
    const auto move = [&](int32_t& edge, int32_t column) {
        edge += edges[static_cast<std::size_t>(column)] - table.columns[static_cast<std::size_t>(column)];
    };
    for (CTableCell& cell : table.cells) {
        move(cell.content.rect.left, cell.grid.left);
        move(cell.content.rect.right, cell.grid.right);
    }
    table.columns = std::move(edges);
    return table;
}

}  // namespace OcrExport
