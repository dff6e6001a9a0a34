#pragma once

#include "Recognition/Layout/Tables/TableGrid.h"
#include "Recognition/Layout/Words/Pieces.h"

namespace Recognition {

/// A text, a table or one of the things.
struct CDividedBlock {
    /// The region of a text. It holds no table and no thing.
    VObj::CArray<VObj::CRect> rects;
    VObj::COptional<CTableGrid> table;
    /// Where it stands among the items.
    VObj::COptional<std::size_t> thing;

    /// Only of a text or a table.
    VObj::CRect GetFrame() const { return table ? table->GetRect() : FrameOf(rects); }
};

struct CDivision {
    bool isRightToLeft = false;
    /// Whether tables without lines are such. Otherwise their rows are lines of a text.
    bool hasTables = true;
    /// Whether the order of the words tells texts that stand side by side from tables, as `PutInWritingOrder` does.
    bool tellsTables = false;
};

/// Puts words together that one reads together: lines whole, texts that stand side by side apart, tables without lines
/// as tables. Their places and sizes tell that, and the order in which they are written. Answers in reading order.
VObj::CArray<CDividedBlock> DivideIntoBlocks(CPieces pieces, const CDivision& how);

/// The same for lines that have no others beside them: all between two things is one text, also what was not seen.
VObj::CArray<CDividedBlock> DivideColumn(CPieces pieces);

}  // namespace Recognition
