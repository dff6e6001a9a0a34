#pragma once

#include "Recognition/Layout/Tables/TableGrid.h"
#include "Recognition/Page/StraightPage.h"

#include <Lorvane/Params.h>

namespace Recognition {

struct CLinedTables {
    VObj::CArray<CTableGrid> tables;
    /// Where lines cross as in a table, but hold hardly any letters, as those of charts and squared paper do.
    VObj::CArray<VObj::CRect> withoutLetters;
    /// Boxes that stand side by side, with a text in each.
    VObj::CArray<VObj::CRect> boxes = {};
    /// What lines go all around that no other box has, where all drawings are known.
    VObj::CArray<VObj::CRect> loneBoxes = {};
};

/// Tables that are drawn with lines, however light these are. They are taken out of the page before its layout is
/// analysed, which may else take the text below a table for a part of it. What is in photos counts as nothing. Where
/// all drawings are known and taken away, a single row of cells is surely one of a table.
CLinedTables FindLinedTables(const CStraightPage& page, const VObj::CArray<VObj::CRect>& photos,
                             const Lorvane::CTableAnalysisParams& params, bool hasDrawings = true);

/// The grid of a table whose place is known, told by its lines, or else by the gaps between its words, unless only
/// lines are to divide it.
CTableGrid FindGrid(PIX* binary, const VObj::CRect& table, int32_t resolution,
                    const Lorvane::CTableAnalysisParams& params);

}  // namespace Recognition
