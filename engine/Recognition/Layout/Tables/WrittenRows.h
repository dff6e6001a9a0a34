#pragma once

#include "Recognition/Layout/Words/Pieces.h"

/// Texts in cells, told by the order in which they are written: cell beside cell, row below row.
namespace Recognition {

/// Lines below each other that belong together.
struct CWrittenCell {
    CPieces lines;
    VObj::CRect rect;

    void Add(const CPiece& line) {
        rect = lines.empty() ? line.rect : Joined(rect, line.rect);
        lines.push_back(line);
    }
};
struct CWrittenRow {
    VObj::CArray<CWrittenCell> cells;

    VObj::CRect GetRect() const {
        VObj::CRect rect = cells.front().rect;
        for (const CWrittenCell& cell : cells) {
            rect = Joined(rect, cell.rect);
        }
        return rect;
    }
};
using CWrittenRows = VObj::CArray<CWrittenRow>;

/// The rows that lines make in the order in which they are written, in groups that stand apart.
VObj::CArray<CWrittenRows> FindWrittenRows(const CPieces& lines);

}  // namespace Recognition
