/*
 * Changes a table's grid in small steps that keep three things in agreement: the positions of the
 * separators, the border segments on the separators that cross them, and the grid rectangles of
 * the cells. Larger edits are put together from merging, splitting, inserting and removing. Steps
 * that restructure the grid record undo state before they change it, and tell listeners
 * afterwards, when the indices they pass are those of the new grid. Region changes of cells are
 * returned instead, for the table to announce once the modifier is done.
 */
#include "Layout/Tables/TableBlockModifier.h"

#include "Layout/Tables/TableUndoEvents.h"

#include <algorithm>

namespace Kavari {

using VObj::Verify;

// A table can have one modifier at a time. The flag set here also makes the table ignore changes
// of its region meanwhile.
CTableBlockModifier::CTableBlockModifier(CTableBlock& modifiedTable) : table(modifiedTable), cells(table.GetCells()) {
    Verify(!table.isBeingModified);
    table.isBeingModified = true;
}

// No part stands for the whole table. Once this is the last event of the step, later calls to keep
// a part add nothing, so callers can repeat it freely.
void CTableBlockModifier::KeepTable() {
    table.Record<CTableBlockUndoEvent>({}, VObj::COptional<GridRect>());
}

void CTableBlockModifier::Keep(const GridRect& rect) {
    table.Record<CTableBlockUndoEvent>(rect, VObj::COptional(rect));
}

// Cells

CTableBlockModifier::CCellPtr CTableBlockModifier::MakeCell(const GridRect& rect, const VObj::CPtr<CBlockImpl>& block) {
    // The block gets its region and parent here, but the cell is in no list until the caller puts
    // it there.
    block->ReplaceRegion(table.GetCellRegion(rect), false);
    block->SetParent(table.GetOwnLayout(), &table);
    return VObj::Make<CTableCell>(table, rect, block);
}

// The merged cell gets a copy of the block in the top left or the bottom right place. The right
// and bottom edges are exclusive, hence the minus one: for columns 0 to 3 and rows 0 to 2, the
// last place is column 2, row 1.
void CTableBlockModifier::MergeRange(const GridRect& rect, EKept kept) {
    const GridPosition source =
        kept == EKept::First ? GridPosition{rect.left, rect.top} : GridPosition{rect.right - 1, rect.bottom - 1};
    const VObj::CPtr<CBlockImpl> block = CopyCellBlock(cells.At(source).GetBlock());
    // Whoever hears of the copy may change the blocks that go.
    Keep(rect);
    const CCellPtr merged = MakeCell(rect, block);
    cells.Replace(rect, {merged});
    // Separators that now run through the merged cell lose their border there. For columns 0 to 3
    // these are the vertical separators 1 and 2, over the rows of the rectangle.
    for (const EAxis axis : Axes) {
        for (int32_t i = rect.*BeginOn(axis) + 1; i < rect.*EndOn(axis); ++i) {
            table.GetSeparators(axis).SetSegments(i, SpanOn(Across(axis), rect), SegmentType::None);
        }
    }
    table.Tell(&ITableBlockNotification::OnCellsMerged, cells.IndexOf(*merged));
}

// Both halves get new blocks, so the old block does not live on in either. The separator must lie
// strictly inside the cell: columns 0 to 4 split at 1 give 0 to 1 and 1 to 4. The new blocks are
// made before the state is kept, as in MergeRange.
std::pair<CTableBlockModifier::CCellPtr, CTableBlockModifier::CCellPtr> CTableBlockModifier::SplitCell(
    const CTableCell& cell, EAxis axis, int32_t separator, EContents contents) {
    const GridRect rect = cell.GetGridRect();
    const auto makeBlock = [&] {
        CBlockImpl& block = cell.GetBlock();
        return contents == EContents::Copied ? CopyCellBlock(block) : CreateCellBlock(block.GetType());
    };
    const VObj::CPtr<CBlockImpl> blocks[] = {makeBlock(), makeBlock()};
    Keep(rect);
    const auto makePart = [&](int32_t GridRect::*dividedEdge, const VObj::CPtr<CBlockImpl>& block) {
        GridRect part = rect;
        part.*dividedEdge = separator;
        return MakeCell(part, block);
    };
    const CCellPtr first = makePart(EndOn(axis), blocks[0]);
    const CCellPtr second = makePart(BeginOn(axis), blocks[1]);
    const int32_t border = ChooseBorderType(axis, separator, rect);
    cells.Replace(rect, {first, second});
    table.GetSeparators(axis).SetSegments(separator, SpanOn(Across(axis), rect), border);
    table.Tell(axis == EAxis::X ? &ITableBlockNotification::OnCellSplitVertically
                                : &ITableBlockNotification::OnCellSplitHorizontally,
               cells.IndexOf(*first), cells.IndexOf(*second), separator);
    return {first, second};
}

// Segments next to the cell are looked at first. For a cell on rows 2 to 3, the search goes
// through segments 1 and 0, then 3 and onwards. If the separator has no border at all outside the
// cell, the type comes from the cell's own left or top edge.
int32_t CTableBlockModifier::ChooseBorderType(EAxis axis, int32_t separator, const GridRect& rect) const {
    const CTableSeparators& separators = table.GetSeparators(axis);
    const auto& segments = separators.GetAt(separator)->GetSegments();
    const VObj::CInterval span = SpanOn(Across(axis), rect);
    const auto isBorder = [](int32_t kind) { return kind != SegmentType::None; };
    // The border goes on as it is in front of the cell, or else behind it.
    const auto before = std::find_if(segments.rend() - span.begin, segments.rend(), isBorder);
    if (before != segments.rend()) {
        return *before;
    }
    const auto after = std::find_if(segments.begin() + span.end, segments.end(), isBorder);
    return after != segments.end() ? *after : separators.GetAt(rect.*BeginOn(axis))->GetSegmentType(span.begin);
}

// Halves the columns until they are single, then the rows. Three columns split at 1, and the
// remaining columns 1 to 3 split at 2. A cell of one column and one row ends the recursion.
void CTableBlockModifier::SplitToUnitCells(const CTableCell& cell) {
    const GridRect rect = cell.GetGridRect();
    const EAxis axis = rect.right - rect.left > 1 ? EAxis::X : EAxis::Y;
    const VObj::CInterval span = SpanOn(axis, rect);
    if (span.end - span.begin > 1) {
        // Keeping the whole rectangle before the first split means that the smaller splits inside
        // it need no events of their own.
        Keep(rect);
        const auto [first, second] = SplitCell(cell, axis, (span.begin + span.end) / 2, EContents::Copied);
        SplitToUnitCells(*first);
        SplitToUnitCells(*second);
    }
}

void CTableBlockModifier::ReplaceBlock(CTableCell& cell, const VObj::CPtr<CBlockImpl>& block) {
    Keep(cell.GetGridRect());
    // The old block must outlive its replacement, because the listeners are given it.
    const VObj::CPtr<CBlockImpl> previous(&cell.GetBlock());
    block->ReplaceRegion(table.GetCellRegion(cell.GetGridRect()), false);
    cells.ReplaceBlock(cell, block);
    table.Tell(&ITableBlockNotification::OnCellBlockChanged, cells.IndexOf(cell), *previous);
}

// Separators

VObj::CArray<CTableBlockModifier::CCellPtr> CTableBlockModifier::GetCellsAlong(EAxis axis, int32_t interval) const {
    // Each step jumps to the end of the cell just found, so a cell over several places is listed
    // once: cells on rows 0 to 2 and 2 to 3 are found at 0 and 2. The list owns the cells, so
    // callers can change the grid while they go through it.
    VObj::CArray<CCellPtr> found;
    const EAxis across = Across(axis);
    for (int32_t i = 0; i < table.GetSeparators(across).GetIntervalCount();) {
        found.emplace_back(&cells.At(PositionOn(axis, interval, i)));
        i = found.back()->GetGridRect().*EndOn(across);
    }
    return found;
}

// With separators at 0, 50 and 100, position 70 falls into interval 1 and gets index 2. Cells over
// that place only grow by one interval; nothing is split, so the caller has to divide them or fit
// them afterwards.
int32_t CTableBlockModifier::InsertSeparator(EAxis axis, int32_t position) {
    const int32_t index = table.GetSeparators(axis).FindInterval(position) + 1;
    table.GetSeparators(axis).Insert(index, position);
    table.GetSeparators(Across(axis)).InsertSegments(index);
    cells.Renumber(axis, index, 1);
    table.Tell(axis == EAxis::X ? &ITableBlockNotification::OnVerticalSeparatorInserted
                                : &ITableBlockNotification::OnHorizontalSeparatorInserted,
               index);
    return index;
}

int32_t CTableBlockModifier::AddSeparator(EAxis axis, int32_t position, EContents contents) {
    KeepTable();
    const int32_t index = InsertSeparator(axis, position);
    // The new separator stands inside what was one interval, so the cells behind it also lie in
    // front of it and have to be split.
    VObj::CArray<CCellPtr> crossed = GetCellsAlong(axis, index);
    std::ranges::sort(crossed, IsBefore, [](const CCellPtr& cell) { return cell->GetGridRect(); });
    for (const CCellPtr& cell : crossed) {
        SplitCell(*cell, axis, index, contents);
    }
    return index;
}

// The borders go first: renumbering alone would leave cells that begin or end at a separator which
// no longer exists.
void CTableBlockModifier::DeleteSeparator(EAxis axis, int32_t separator, EKept kept) {
    KeepTable();
    RemoveBorders(axis, separator, kept);
    RemoveSeparator(axis, separator);
}

// Joins the cells on both sides of the separator, so that none begins or ends at it. Cells in
// front set the pattern, and those behind are cut to match. If rows 0 to 1 and 1 to 2 in front
// face one cell on rows 0 to 2, that cell is split at row 1 and each piece joins its neighbour.
void CTableBlockModifier::RemoveBorders(EAxis axis, int32_t separator, EKept kept) {
    const auto begin = BeginOn(axis);
    const auto end = EndOn(axis);
    const EAxis across = Across(axis);
    // Neighbours that face each other become one.
    for (const CCellPtr& cell : GetCellsAlong(axis, separator - 1)) {
        // Matching pairs are merged whole, whatever their thickness, which spares the cell behind
        // from being cut.
        GridRect rect = cell->GetGridRect();
        const GridRect next = CellAt(axis, separator, rect.*BeginOn(across)).GetGridRect();
        if (rect.*end == separator && SpanOn(across, next) == SpanOn(across, rect)) {
            rect.*end = next.*end;
            MergeRange(rect, kept);
        }
    }
    // What is left behind the separator is cut into pieces that face the cells in front, and are one place thick.
    for (const CCellPtr& cell : GetCellsAlong(axis, separator)) {
        const GridRect rect = cell->GetGridRect();
        if (rect.*begin == separator && rect.*end > separator + 1) {
            SplitCell(*cell, axis, separator + 1, EContents::Copied);
        }
    }
    // The cell behind is looked up anew each time, since an earlier split may have replaced it. A
    // cell on rows 0 to 3 that faces three single rows is split at 1, and then its remainder at 2.
    for (const CCellPtr& cell : GetCellsAlong(axis, separator - 1)) {
        const int32_t edge = cell->GetGridRect().*EndOn(across);
        const CTableCell& next = CellAt(axis, separator, edge - 1);
        if (cell->GetGridRect().*end == separator && next.GetGridRect().*EndOn(across) > edge) {
            SplitCell(next, across, edge, EContents::Copied);
        }
    }
    for (const CCellPtr& cell : GetCellsAlong(axis, separator - 1)) {
        GridRect rect = cell->GetGridRect();
        if (rect.*end == separator) {
            // The rectangle grows by one place and takes in the pieces behind, which may be
            // several if the cell in front is longer than they are.
            ++(rect.*end);
            MergeRange(rect, kept);
        }
    }
}

// The reverse of InsertSeparator, with the same three updates. Call it only when no cell begins or
// ends at the separator.
void CTableBlockModifier::RemoveSeparator(EAxis axis, int32_t separator) {
    KeepTable();
    table.GetSeparators(axis).Remove(separator);
    table.GetSeparators(Across(axis)).RemoveSegments(separator);
    cells.Renumber(axis, separator, -1);
    table.Tell(axis == EAxis::X ? &ITableBlockNotification::OnVerticalSeparatorRemoved
                                : &ITableBlockNotification::OnHorizontalSeparatorRemoved,
               separator);
}

// Positions

void CTableBlockModifier::UpdateCellRegion(const CTableCell& cell, CRegionChanges& changes) {
    CBlockImpl& block = cell.GetBlock();
    // Only a block whose old region is handed back goes into the list, so listeners do not hear of
    // cells that stayed as they were.
    if (auto previous = block.ReplaceRegion(table.GetCellRegion(cell.GetGridRect()), false)) {
        changes.emplace_back(VObj::CPtr<CBlockImpl>(&block), std::move(previous));
    }
}

// Only cells in the two intervals beside the separator can be affected. One that spans both is
// visited twice, with the same region both times. The separator must be an inner one.
CTableBlockModifier::CRegionChanges CTableBlockModifier::MoveSeparator(EAxis axis, int32_t separator,
                                                                       int32_t position) {
    table.GetSeparators(axis).SetPosition(separator, position);
    CRegionChanges changes;
    for (const int32_t interval : {separator - 1, separator}) {
        for (const CCellPtr& cell : GetCellsAlong(axis, interval)) {
            UpdateCellRegion(*cell, changes);
        }
    }
    return changes;
}

CTableBlockModifier::CRegionChanges CTableBlockModifier::ApplyRegion(const VObj::CPtr<const Image::IRegion>& region,
                                                                     const VObj::CRect& area, ERegionChange change) {
    // The old start has to be read before the region is replaced below, as moved separators are
    // measured from it.
    const VObj::CRect start = table.GetRegion().GetBoundingRect();
    const VObj::CRect newStart = region->GetBoundingRect();
    if (change == ERegionChange::Cuts) {
        KeepTable();
    }
    for (const EAxis axis : {EAxis::Y, EAxis::X}) {
        CTableSeparators& separators = table.GetSeparators(axis);
        // Deleting from the back leaves the lower indices valid.
        for (int32_t i = separators.GetIntervalCount() - 1; i > 0; --i) {
            const int32_t position = separators.GetPosition(i);
            if (change == ERegionChange::Moves) {
                // A separator at 130 in a region that moves from 100 to 400 goes to 430. The sum
                // is made in 64 bits, so that it cannot overflow on the way.
                const int64_t moved = int64_t{position} - start.*BeginOn(axis) + newStart.*BeginOn(axis);
                separators.SetPosition(i, static_cast<int32_t>(moved));
            } else if (position <= area.*BeginOn(axis) || position >= area.*EndOn(axis)) {
                // A separator on the edge of the area goes as well, since it would leave an
                // interval of no width: for an area from 0 to 100, those at 1 to 99 stay.
                DeleteSeparator(axis, i, EKept::First);
            }
        }
    }
    table.ReplaceRegion(region, change != ERegionChange::Cuts);
    for (const EAxis axis : Axes) {
        CTableSeparators& separators = table.GetSeparators(axis);
        separators.SetPosition(0, area.*BeginOn(axis));
        separators.SetPosition(separators.GetIntervalCount(), area.*EndOn(axis));
    }
    CRegionChanges changes;
    // Cells merged above got their regions from the old outer positions, so the regions are worked
    // out again now that the separators are in place.
    for (int32_t i = 0; i < cells.GetCount(); ++i) {
        UpdateCellRegion(*cells.GetAt(i), changes);
    }
    return changes;
}

// Loading

void CTableBlockModifier::SyncSeparators(EAxis axis, const VObj::CArray<int32_t>& positions) {
    // The positions must be sorted for the binary search. Their first and last entries stand for
    // the outer separators, which are left where they are.
    CTableSeparators& separators = table.GetSeparators(axis);
    const auto isWanted = [&](int32_t position) { return std::ranges::binary_search(positions, position); };
    for (int32_t i = separators.GetIntervalCount() - 1; i > 0; --i) {
        if (!isWanted(separators.GetPosition(i))) {
            DeleteSeparator(axis, i, EKept::First);
        }
    }
    // Only wanted separators remain, so a mismatch at i means that this position is missing and
    // belongs there. With 0, 40, 100 present and 0, 20, 40, 100 wanted, 20 is inserted at 1 and 40
    // then matches at 2. Cells are not split here; SyncCells fits them.
    for (int32_t i = 1; i < static_cast<int32_t>(positions.size()) - 1; ++i) {
        const int32_t position = positions[static_cast<std::size_t>(i)];
        if (separators.GetPosition(i) != position) {
            KeepTable();
            InsertSeparator(axis, position);
        }
    }
}

// The wanted rectangles must not overlap, or a later one would cut up a cell that is already
// right.
void CTableBlockModifier::SyncCells(const VObj::CArray<GridRect>& wantedCells) {
    for (const GridRect& wanted : wantedCells) {
        const auto isThere = [&] { return cells.At({wanted.left, wanted.top}).GetGridRect() == wanted; };
        if (!isThere()) {
            CutAlong(EAxis::Y, wanted);
            CutAlong(EAxis::X, wanted);
        }
        // The cuts alone may have produced the cell: from one cell on columns 0 to 3, wanting 1 to
        // 2 gives cuts at 1 and 2 and nothing to merge.
        if (!isThere()) {
            MergeRange(wanted, EKept::First);
        }
    }
}

/// Splits the cells that lie on both sides of the rectangle's edges on the axis.
void CTableBlockModifier::CutAlong(EAxis axis, const GridRect& rect) {
    const EAxis across = Across(axis);
    // Each edge is paired with the interval just inside the rectangle, where the cells to examine
    // lie: for 1 to 3 the pairs are 1 with 1, and 3 with 2.
    for (const auto& [edge, inside] :
         {std::pair(rect.*BeginOn(axis), rect.*BeginOn(axis)), std::pair(rect.*EndOn(axis), rect.*EndOn(axis) - 1)}) {
        for (int32_t i = rect.*BeginOn(across); i < rect.*EndOn(across);) {
            const CTableCell& cell = CellAt(axis, inside, i);
            // The place is copied because a split takes the cell out of the grid, while the loop
            // still needs its end.
            const GridRect place = cell.GetGridRect();
            if (place.*BeginOn(axis) < edge && edge < place.*EndOn(axis)) {
                SplitCell(cell, axis, edge, EContents::Empty);
            }
            i = place.*EndOn(across);
        }
    }
}

}  // namespace Kavari
