#pragma once

#include "Layout/Tables/TableBlock.h"

namespace Kavari {

/// The steps that edits of a table's grid are made of. Each leaves a valid grid behind and tells the table's listeners;
/// what it replaces is kept for undo before, unless the edit has kept it already. The edit has checked what it needs
/// and opened its scope before it makes a modifier. While one lives, nobody else can edit the grid.
class CTableBlockModifier {
public:
    enum class EContents { Copied, Empty };
    enum class EKept { First, Last };
    /// What a new region does to the grid: it moves with the region, its outer separators go further apart, or inner
    /// separators may have to go.
    enum class ERegionChange { Moves, Extends, Cuts };
    using CRegionChanges = CTableBlock::CRegionChanges;

    explicit CTableBlockModifier(CTableBlock& modifiedTable);
    CTableBlockModifier(const CTableBlockModifier&) = delete;
    CTableBlockModifier& operator=(const CTableBlockModifier&) = delete;
    ~CTableBlockModifier() { table.isBeingModified = false; }

    /// For edits that renumber cells.
    void KeepTable();

    /// Makes one cell of all in the rectangle, with a copy of the first or last one's block.
    void MergeRange(const GridRect& rect, EKept kept);
    /// Divides a cell into single ones with copies of its block.
    void SplitToUnitCells(const CTableCell& cell);
    void ReplaceBlock(CTableCell& cell, const VObj::CPtr<CBlockImpl>& block);

    /// Divides all cells that the new separator crosses. Gives its number.
    int32_t AddSeparator(EAxis axis, int32_t position, EContents contents);
    /// Cells in front of the separator take in what is next to them behind it.
    void DeleteSeparator(EAxis axis, int32_t separator, EKept kept);
    /// Removes a separator that borders no cell.
    void RemoveSeparator(EAxis axis, int32_t separator);
    CRegionChanges MoveSeparator(EAxis axis, int32_t separator, int32_t position);
    /// The outer separators go to the edges of the area, which is the largest rectangle in the region.
    CRegionChanges ApplyRegion(const VObj::CPtr<const Image::IRegion>& region, const VObj::CRect& area,
                               ERegionChange change);

    // Loading

    /// Adds and deletes inner separators until these positions are left, the outer ones included. New ones border no
    /// cell: whatever they cross stays whole, so that no block is made for a place that lies in a larger cell.
    void SyncSeparators(EAxis axis, const VObj::CArray<int32_t>& positions);
    /// Splits and merges cells until these are there, which fill a rectangle.
    void SyncCells(const VObj::CArray<GridRect>& wantedCells);

private:
    using CCellPtr = VObj::CPtr<CTableCell>;

    CTableBlock& table;
    CTableCells& cells;

    void Keep(const GridRect& rect);
    CCellPtr MakeCell(const GridRect& rect, const VObj::CPtr<CBlockImpl>& block);
    std::pair<CCellPtr, CCellPtr> SplitCell(const CTableCell& cell, EAxis axis, int32_t separator, EContents contents);
    int32_t ChooseBorderType(EAxis axis, int32_t separator, const GridRect& rect) const;
    int32_t InsertSeparator(EAxis axis, int32_t position);
    void RemoveBorders(EAxis axis, int32_t separator, EKept kept);
    void CutAlong(EAxis axis, const GridRect& rect);
    const CTableCell& CellAt(EAxis axis, int32_t interval, int32_t across) const {
        return cells.At(PositionOn(axis, interval, across));
    }
    VObj::CArray<CCellPtr> GetCellsAlong(EAxis axis, int32_t interval) const;
    void UpdateCellRegion(const CTableCell& cell, CRegionChanges& changes);
};

/// The frame of an edit of the grid. Listeners, who are told before, may edit the table as well: what the edit needs is
/// checked before that and again after it.
template <class Check, class Change>
void EditGrid(CTableBlock& table, Check&& check, Change&& change) {
    check();
    CBlockStructureChangeScope scope(&table);
    check();
    {
        CTableBlockModifier modifier(table);
        change(modifier);
    }
    scope.Close();
}

}  // namespace Kavari
