#pragma once

#include "OcrExport/Page/DrawnLines.h"

#include <map>

namespace OcrExport {

/// How the lines of a table are drawn: most are alike, but many tables have others below their head and above their
/// sum.
struct CTableLines {
    CStroke usual{10};
    /// Those that differ, by the edge of rows on which they run.
    std::map<int32_t, CStroke> others = {};

    /// That of one border of a cell, in the order of `CellSides`.
    const CStroke& Get(const CTableCell& cell, std::size_t side) const {
        const auto other = others.find(side == TopSide ? cell.grid.top : side == BottomSide ? cell.grid.bottom : -1);
        return other != others.end() ? other->second : usual;
    }
};

CTableLines FindTableLines(const CPage& page, const CBlock& table);

}  // namespace OcrExport
