#pragma once

#include "Recognition/Layout/Pieces.h"

#include <span>

/// Tables without lines, told by the order in which they are written: cell beside cell, row below row.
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

/// Puts words together that follow each other on a line, but for those that have much room between them.
CPieces JoinWords(CPieces words);
/// Whether two words or lines that follow each other stand on one line.
bool AreOnOneLine(const CPiece& word, const CPiece& next);

/// The tables among rows that follow each other.
void AddTables(std::span<const CWrittenRow> rows, VObj::CArray<CTableGrid>& tables);

/// Takes their words out of the pieces, which are the words of a page in that order and its things.
VObj::CArray<CTableGrid> TakeWrittenTables(CPieces& words, bool isRightToLeft);

}  // namespace Recognition
