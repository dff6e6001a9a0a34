#pragma once

#include "OcrExport/Page/DrawnLines.h"

#include <map>

namespace OcrExport {

/// How the lines of a table are drawn: most are alike, but many tables have others below their head and above their
/// sum, or between their columns.
struct CTableLines {
    CStroke usual{10};
    /// Those that differ, by the edge of rows on which they run.
    std::map<int32_t, CStroke> others = {};
    /// Those that differ, by the edge of columns.
    std::map<int32_t, CStroke> otherUprights = {};

    /// That of one border of a cell, in the order of `CellSides`.
    const CStroke& Get(const CTableCell& cell, std::size_t side) const {
        const bool isUpright = side == LeftSide || side == RightSide;
        const auto& own = isUpright ? otherUprights : others;
        const auto other = own.find(side == TopSide    ? cell.grid.top
                                    : side == LeftSide ? cell.grid.left
                                    : isUpright        ? cell.grid.right
                                                       : cell.grid.bottom);
        return other != own.end() ? other->second : usual;
    }
};

CTableLines FindTableLines(const CPage& page, const CBlock& table);

}  // namespace OcrExport
