/*
 * Defines undo events that read the old state from the table in their constructors, so each must
 * be made before its change. Apply puts that state back through the table's own methods. Cells and
 * separators are remembered by grid place or index, not by pointer, so the grid must be as it was
 * when the event was made. Covers casts the following event to its own class unchecked, so it may
 * be given only events of the same class.
 */
#pragma once

#include "Layout/Tables/TableBlock.h"
#include "Layout/Undo/BlockBaseUndoEvent.h"

/// The changes of a table. Structural ones, and the replacement of a cell's block, keep the stored form of what they
/// replace; the others keep one value.
namespace Kavari {

class CTableUndoEvent : public CBlockBaseUndoEvent {
protected:
    explicit CTableUndoEvent(const CTableBlock& table) : CBlockBaseUndoEvent(table) {}

    // The cast relies on the constructor, which accepts only tables.
    CTableBlock& GetTable() const { return static_cast<CTableBlock&>(GetBlock()); }
};

/// The cells and borders in a rectangle, or the whole table.
class CTableBlockUndoEvent final : public CTableUndoEvent {
public:
    CTableBlockUndoEvent(CTableBlock& table, const VObj::COptional<GridRect>& keptPart);

    void Apply() override;
    /// Whether it restores all that a change of that part can change.
    bool Includes(const VObj::COptional<GridRect>& changedPart) const {
        // An event for the whole table includes any change, while one for a part never includes a
        // change of the whole.
        return !part || (changedPart && part->IncludesRect(*changedPart));
    }

private:
    const VObj::COptional<GridRect> part;
    VObj::CBytes stored;

    bool Covers(const CBlockBaseUndoEvent& following) const override {
        return Includes(static_cast<const CTableBlockUndoEvent&>(following).part);
    }
};

class CTableCellSegmentationTypeUndoEvent final : public CTableUndoEvent {
public:
    CTableCellSegmentationTypeUndoEvent(const CTableBlock& table, const CTableCell& cell)
        : CTableUndoEvent(table), rect(cell.GetGridRect()), segmentation(cell.GetSegmentation()) {}

    // The upper left corner is enough to find the cell again.
    void Apply() override { GetTable().GetCells().At({rect.left, rect.top}).SetSegmentation(segmentation); }

private:
    const GridRect rect;
    const CTableCell::CSegmentation segmentation;

    bool Covers(const CBlockBaseUndoEvent& following) const override {
        return static_cast<const CTableCellSegmentationTypeUndoEvent&>(following).rect == rect;
    }
};

class CTableSeparatorPositionUndoEvent final : public CTableUndoEvent {
public:
    CTableSeparatorPositionUndoEvent(const CTableBlock& table, EAxis separatorAxis, int32_t separatorIndex)
        : CTableUndoEvent(table),
          axis(separatorAxis),
          index(separatorIndex),
          position(table.GetSeparators(axis).GetPosition(index)) {}

    void Apply() override { GetTable().MoveSeparator(axis, index, position); }

private:
    // Members are initialized in the order of declaration, and the position is read with the axis
    // and index, so it must stay last.
    const EAxis axis;
    const int32_t index;
    const int32_t position;

    bool Covers(const CBlockBaseUndoEvent& following) const override {
        const auto& next = static_cast<const CTableSeparatorPositionUndoEvent&>(following);
        // If a separator goes from 10 to 20 and then to 30, the first event already holds 10.
        return next.axis == axis && next.index == index;
    }
};

class CTableSeparatorTypeUndoEvent final : public CTableUndoEvent {
public:
    CTableSeparatorTypeUndoEvent(const CTableBlock& table, EAxis separatorAxis, int32_t separatorIndex)
        : CTableUndoEvent(table),
          axis(separatorAxis),
          index(separatorIndex),
          segments(table.GetSeparators(axis).GetAt(index)->GetSegments()) {}

    // SetSegments lets borders change only their kind, so an edit that makes or removes borders
    // needs a CTableBlockUndoEvent instead.
    void Apply() override { GetTable().GetSeparators(axis).GetAt(index)->SetSegments(segments); }

private:
    const EAxis axis;
    const int32_t index;
    // Declared last because its initializer uses the two members above.
    const VObj::CArray<int32_t> segments;

    bool Covers(const CBlockBaseUndoEvent& following) const override {
        const auto& next = static_cast<const CTableSeparatorTypeUndoEvent&>(following);
        return next.axis == axis && next.index == index;
    }
};

}  // namespace Kavari
