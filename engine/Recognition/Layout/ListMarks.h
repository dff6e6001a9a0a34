#pragma once

#include "Recognition/Layout/FileLines.h"

namespace Recognition {

/// The bullet or number before an item, with much room behind it.
struct CListMark {
    VObj::CRect rect;
    /// The line that it belongs to.
    VObj::CRect text;
};

/// Marks that stand below each other, and so look like a column of their own. Takes them out of the lines, which are
/// those of a page with the room between their parts.
VObj::CArray<CListMark> TakeListMarks(CPieces& lines, const VObj::CArray<VObj::CRect>& shapes);

/// The places of lists that stand beside others, which look like a table. Those beside each other have one top.
VObj::CArray<VObj::CRect> FindListsBeside(const VObj::CArray<CListMark>& marks, const CPieces& lines);

}  // namespace Recognition
