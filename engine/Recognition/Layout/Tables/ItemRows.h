#pragma once

#include "Recognition/Layout/Tables/WrittenRows.h"

/// Tables of items, as bills have them, told by the names of their columns: whatever the order in which they are
/// written, and however many lines an item has.
namespace Recognition {

struct CItemTable {
    /// The names, and then a row for each item.
    CWrittenRows rows;
    /// What the columns take, from left to right.
    VObj::CArray<VObj::CInterval> columns;
};

VObj::CArray<CItemTable> FindItemTables(const CPieces& words);

}  // namespace Recognition
