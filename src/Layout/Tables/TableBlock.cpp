/*
 * Keeps a table's region, its grid and the blocks in its cells in step. Cells hold separator
 * indices, and the separators' positions turn these into coordinates, so a moved separator means
 * new regions for the cells beside it. Edits open their scopes first, then let a
 * CTableBlockModifier change the grid, and the listeners of the cells' blocks hear of new regions
 * only after the modifier has finished. While a modifier is at work, a flag makes ChangeRegion do
 * nothing.
 */
#include "Layout/Tables/TableBlock.h"

#include "Layout/BlockFactory.h"
#include "Layout/Layout.h"
#include "Layout/MaxInscribedRectFinder.h"
#include "Layout/Regions.h"
#include "Layout/Tables/TableBlockModifier.h"
#include "Layout/Tables/TableUndoEvents.h"

#include <algorithm>

namespace Kavari {

using ERegionChange = CTableBlockModifier::ERegionChange;
using VObj::Verify;

namespace {

/// Whether one region is the other one, moved.
bool IsSameShape(const Image::IRegion& a, const Image::IRegion& b) {
    // Edges are compared as distances from the start of their own region's bounding rectangle, in
    // 64 bits so that the subtraction cannot overflow. An edge pair 10 to 30 in a region that
    // starts at 10 matches 110 to 130 in one that starts at 110: both give 0 and 20.
    const VObj::CRect start = a.GetBoundingRect();
    const VObj::CRect otherStart = b.GetBoundingRect();
    const auto isMoved = [&](const VObj::CRect& rect, const VObj::CRect& other) {
        const auto isAlike = [&](EAxis axis, int32_t VObj::CRect::*edge) {
            return int64_t{rect.*edge} - start.*BeginOn(axis) == int64_t{other.*edge} - otherStart.*BeginOn(axis);
        };
        return std::ranges::all_of(
            Axes, [&](EAxis axis) { return isAlike(axis, BeginOn(axis)) && isAlike(axis, EndOn(axis)); });
    };
    return std::ranges::equal(a.GetRects(), b.GetRects(), isMoved);
}

// An equal shape wins over the other answers. Otherwise the outer separators decide: if they stand
// at 0 and 100, an area from 0 to 120 extends the table, and one from 20 to 120 cuts it.
ERegionChange GetRegionChange(const CTableBlock& table, const Image::IRegion& newRegion, const VObj::CRect& area) {
    const auto isInside = [&](EAxis axis) {
        const CTableSeparators& separators = table.GetSeparators(axis);
        return separators.GetPosition(0) >= area.*BeginOn(axis) &&
               separators.GetPosition(separators.GetIntervalCount()) <= area.*EndOn(axis);
    };
    return IsSameShape(table.GetRegion(), newRegion) ? ERegionChange::Moves
           : std::ranges::all_of(Axes, isInside)     ? ERegionChange::Extends
                                                     : ERegionChange::Cuts;
}

}  // namespace

CTableBlock::CTableBlock(const CGuidBasedIdentifier& blockId)
    : CBlockImpl(TBlockType::Table, blockId),
      cells(VObj::Make<CTableCells>(*this, CreateBlockImpl(TBlockType::Text, CGuidBasedIdentifier::Create()))) {
    // The block belongs to the table at once, but there is no layout to give it yet.
    GetNested(0).SetParent(nullptr, this);
}

CTableBlock::~CTableBlock() {
    cells->Leave();
    verticalSeparators->Leave();
    horizontalSeparators->Leave();
}

// With no last event, or one of another kind, the cast gives null and a new event has to be
// recorded.
bool CTableBlock::IsKept(const VObj::COptional<GridRect>& part, const Undo::IUndoEvent* lastEvent) const {
    const auto* const event = dynamic_cast<const CTableBlockUndoEvent*>(lastEvent);
    return event != nullptr && event->IsOf(*this) && event->Includes(part);
}

// With a layout, an identifier is looked up in the layout's index; without one, only among the
// blocks of this table's cells. The table itself does not count as leaving, even when SetGrid
// passes it as the leaving block, because it stays while its cells' blocks go. Nested blocks are
// checked in the same way.
bool CTableBlock::CanEnter(CBlockImpl& block, const CBlockImpl& leaving) const {
    const auto isFree = [&](const CBlockImpl* holder) {
        return holder == nullptr || (holder != this && leaving.Contains(*holder));
    };
    if (GetOwnLayout() != nullptr) {
        if (!isFree(GetOwnLayout()->GetIndex().Find(block.GetId()))) {
            return false;
        }
    } else {
        for (std::size_t i = 0; i < GetNestedCount(); ++i) {
            if (GetNested(i).GetId() == block.GetId() && !isFree(&GetNested(i))) {
                return false;
            }
        }
    }
    for (std::size_t i = 0; i < block.GetNestedCount(); ++i) {
        if (!CanEnter(block.GetNested(i), leaving)) {
            return false;
        }
    }
    return true;
}

// Edits

void CTableBlock::SetGrid(const VObj::CArray<int32_t>& horizontal, const VObj::CArray<int32_t>& vertical,
                          const IBlock* contents) {
    using EContents = CTableBlockModifier::EContents;
    Verify(contents == nullptr || IsCellBlockType(contents->GetType()));
    const bool isOneCell = horizontal.empty() && vertical.empty();
    VObj::CPtr<CBlockImpl> block;
    if (contents != nullptr) {
        block = isOneCell ? CopyBlock(*contents) : CopyCellBlock(*contents);
    }
    const auto verify = [&] {
        Verify(horizontalSeparators->CanHaveInner(horizontal) && verticalSeparators->CanHaveInner(vertical));
        Verify(!block || CanEnter(*block, *this));
    };
    // The old grid is first merged into one cell, because removing a separator only renumbers
    // cells and does not join them. Without contents, the last cell's block gives the new cells
    // their type and they start empty.
    EditGrid(*this, verify, [&](CTableBlockModifier& modifier) {
        modifier.KeepTable();
        modifier.MergeRange(cells->GetGridRect(), CTableBlockModifier::EKept::Last);
        for (const EAxis axis : Axes) {
            // Going from the last inner separator to the first keeps the indices still to be
            // visited unchanged.
            for (int32_t i = GetSeparators(axis).GetIntervalCount() - 1; i > 0; --i) {
                modifier.RemoveSeparator(axis, i);
            }
        }
        if (block) {
            modifier.ReplaceBlock(*cells->GetAt(0), block);
        }
        for (const EAxis axis : Axes) {
            for (const int32_t position : axis == EAxis::X ? vertical : horizontal) {
                modifier.AddSeparator(axis, position, block ? EContents::Copied : EContents::Empty);
            }
        }
    });
}

// The new position must lie strictly between the neighbours: between 10 and 30, it can be 11 to
// 29.
void CTableBlock::MoveSeparator(EAxis axis, int32_t separator, int32_t position) {
    const CTableSeparators& separators = GetSeparators(axis);
    const auto verify = [&] {
        Verify(separators.IsInner(separator) && position > separators.GetPosition(separator - 1) &&
               position < separators.GetPosition(separator + 1));
    };
    verify();
    CBlockEdit edit(*this);
    CBlockNotifyHelper scope(this, TBlockChangeKind::Data);
    // The grid may have changed while the edit and the scope were being opened, so the check is
    // repeated before anything is recorded.
    verify();
    Record<CTableSeparatorPositionUndoEvent>({}, axis, separator);
    const auto changes = CTableBlockModifier(*this).MoveSeparator(axis, separator, position);
    scope.Close();
    SendRegionChanges(changes);
    edit.Close();
}

// The right and bottom of a grid rectangle are separator indices too. With vertical separators at
// 0, 50, 80 and 120, columns 1 to 3 reach from 50 to 120.
VObj::CPtr<const Image::IRegion> CTableBlock::GetCellRegion(const GridRect& rect) const {
    const auto region = CreateRegion();
    region->SetRect({verticalSeparators->GetPosition(rect.left), horizontalSeparators->GetPosition(rect.top),
                     verticalSeparators->GetPosition(rect.right), horizontalSeparators->GetPosition(rect.bottom)});
    return region;
}

void CTableBlock::ChangeRegion(VObj::CPtr<const Image::IRegion> newRegion) {
    // What is loaded into a cell does not change the table.
    if (isBeingModified || GetRegion().IsEqual(*newRegion)) {
        return;
    }
    CBlockEdit edit(*this);
    if (GetParent() != nullptr) {
        GetParent()->ExtendRegion(*newRegion);
    }
    const VObj::CRect area = CMaxInscribedRectFinder().GetInscribedRect(*newRegion);
    // Only a cut can remove separators and cells, so it gets the structure scope; other changes
    // get the data scope.
    const bool isStructural = GetRegionChange(*this, *newRegion, area) == ERegionChange::Cuts;
    CBlockStructureChangeScope structureScope(isStructural ? this : nullptr);
    CBlockNotifyHelper dataScope(isStructural ? nullptr : this, TBlockChangeKind::Data);
    // The answer is worked out again because opening the scopes may have changed the grid.
    const ERegionChange change = GetRegionChange(*this, *newRegion, area);
    // This pointer keeps the old region alive until the listeners have been told of it.
    const VObj::CPtr<const Image::IRegion> previous(&GetRegion());
    const auto changes = CTableBlockModifier(*this).ApplyRegion(newRegion, area, change);
    dataScope.Close();
    SendRegionChanges(changes);
    structureScope.Close();
    if (previous != &GetRegion()) {
        TellOfRegion(*previous);
    }
    edit.Close();
}

void CTableBlock::SendRegionChanges(const CRegionChanges& changes) {
    // The list owns the blocks and their previous regions, so they stay alive even if a listener
    // takes a block out of its cell; such a block is then skipped.
    for (const auto& [block, previous] : changes) {
        // Listeners may edit the table.
        if (block->GetParent() == this) {
            block->GetNotificationSender().SendRegionChanged(*previous);
        }
    }
}

bool CTableBlock::IsValid() const {
    const VObj::CRect bounds = GetRegion().GetBoundingRect();
    for (const EAxis axis : Axes) {
        const VObj::CArray<int32_t> positions = GetSeparators(axis).GetPositions();
        // An empty region requires exactly two separators, both at 0. Otherwise sorting with
        // less_equal demands strictly rising positions, so 0, 50, 50 fails.
        if (GetRegion().IsEmpty()
                ? positions != VObj::CArray<int32_t>{0, 0}
                : positions.front() < bounds.*BeginOn(axis) || positions.back() > bounds.*EndOn(axis) ||
                      !std::ranges::is_sorted(positions, std::less_equal())) {
            return false;
        }
    }
    CBlockIndex blocks;
    for (int32_t i = 0; i < cells->GetCount(); ++i) {
        const CTableCell& cell = *cells->GetAt(i);
        if (!blocks.Add(cell.GetBlock()) || !cell.GetSegmentation().DoFit()) {
            return false;
        }
    }
    return cells->Describe(cells->GetGridRect()).IsWhole();
}

}  // namespace Kavari
