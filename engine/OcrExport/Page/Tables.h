#pragma once

#include "OcrExport/Page/PageModel.h"

#include <map>

namespace OcrExport {

/// The colour behind all letters; none where they have several, or that of doubts.
Kavari::CBlockColor FindGround(std::span<const CParagraph> paragraphs, Kavari::CBlockColor ofDoubts);

/// In twentieths of a point. Where no line ends it, the last column has a little room: a font that is wider than the
/// page's must not break its lines.
VObj::CArray<int32_t> GetColumnWidths(const CPage& page, const CBlock& table);
/// The room between a table's texts and the edges of their cells, in twentieths of a point: what all of them leave at
/// both sides, or else as much as keeps them readable, if they have it at one side.
int32_t FindPadding(const CPage& page, const CBlock& table);

/// Where the texts in each column of a table begin, or end if they stand at the right.
class CTextEdges {
public:
    CTextEdges() = default;
    explicit CTextEdges(const CBlock& table);
    /// How far a cell's text stands from where most of its column do, which is a little on any scan; 0 for one that
    /// has a place of its own.
    int32_t FindShift(const CPage& page, const CTableCell& cell) const;

private:
    /// By column and alignment.
    std::map<std::pair<int32_t, TextLayout::EAlignment>, VObj::CArray<int32_t>> edges;
};

/// How far a paragraph begins from the edge, where its lines begin, in twentieths of a point.
int32_t FindIndent(const CPage& page, const CParagraph& paragraph, int32_t left, int32_t right);

/// Which cell covers each place of a table's grid, by rows; null for a gap.
class CTableGrid {
public:
    explicit CTableGrid(const CBlock& table)
        : columnCount(std::max<int32_t>(static_cast<int32_t>(table.columns.size()) - 1, 0)),
          rowCount(std::max<int32_t>(static_cast<int32_t>(table.rows.size()) - 1, 0)),
          covering(static_cast<std::size_t>(columnCount) * static_cast<std::size_t>(rowCount)) {
        for (const CTableCell& cell : table.cells) {
            for (int32_t row = std::max(cell.grid.top, 0); row < std::min(cell.grid.bottom, rowCount); ++row) {
                for (int32_t column = std::max(cell.grid.left, 0); column < std::min(cell.grid.right, columnCount);
                     ++column) {
                    covering[GetIndex(column, row)] = &cell;
                }
            }
        }
    }

    int32_t GetColumnCount() const noexcept { return columnCount; }
    int32_t GetRowCount() const noexcept { return rowCount; }
    const CTableCell* GetCell(int32_t column, int32_t row) const { return covering[GetIndex(column, row)]; }

    /// The cells of a row from left to right, each once, also those that began above: `visit(cell, column, span,
    /// beginsHere)`. A gap is an empty cell.
    template <class Visit>
    void ForEachCell(int32_t row, const Visit& visit) const {
        for (int32_t column = 0; column < columnCount;) {
            const CTableCell* const cell = GetCell(column, row);
            int32_t end = column + 1;
            while (cell != nullptr && end < columnCount && GetCell(end, row) == cell) {
                ++end;
            }
            const bool beginsHere = row == 0 || cell == nullptr || GetCell(column, row - 1) != cell;
            visit(cell != nullptr ? *cell : gap, column, end - column, beginsHere);
            column = end;
        }
    }

private:
    const int32_t columnCount;
    const int32_t rowCount;
    VObj::CArray<const CTableCell*> covering;
    const CTableCell gap;

    std::size_t GetIndex(int32_t column, int32_t row) const {
        return static_cast<std::size_t>(row) * static_cast<std::size_t>(columnCount) + static_cast<std::size_t>(column);
    }
};

}  // namespace OcrExport
