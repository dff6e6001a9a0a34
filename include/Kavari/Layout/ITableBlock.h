#pragma once

#include <Kavari/Array.h>
#include <Kavari/Layout/IBlock.h>

/// Tables. A table's area is divided by vertical separators into columns and by horizontal ones into rows. The first
/// and the last separator of each direction are its outer border. Each cell covers one or more places of this grid and
/// has a block for its contents. Positions are coordinates of the image; separators, columns, rows and cells count from
/// 0.
namespace Kavari {

class ITableBlock;

/// The numbers of separators: covers the columns from left to right - 1 and the rows from top to bottom - 1.
using GridRect = VObj::CRect;
/// A place of the grid: x is the column, y the row.
using GridPosition = VObj::CPoint;

/// What a separator is like along one row or column. The other numbers, 0, 3 and 4, are further kinds of borders.
namespace SegmentType {
/// The separator goes through a cell.
constexpr int32_t None = 1;
constexpr int32_t Border = 2;
}  // namespace SegmentType

/// A cell lives until an edit merges or splits it; then it belongs to no table, and edits of it are internal errors.
class ITableCell : public virtual VObj::IObject {
public:
    virtual IBlock& GetBlock() const = 0;
    /// Gives the cell a copy of the block, with its identifier. Text, pictures and barcodes may be in cells.
    virtual void SetBlock(const IBlock& block) = 0;
    /// Gives the cell a new, empty block.
    virtual void SetBlockType(TBlockType type) = 0;
    virtual GridRect GetGridRect() const = 0;
    /// Null when the cell is no longer in a table.
    virtual ITableBlock* GetTable() const = 0;

    /// From 0 to 3; any other is an internal error.
    KAVARI_OPTION(int32_t, SegmentationType);
    /// What goes with type 1, or -1.
    KAVARI_OPTION(int32_t, SegmentationParameter);
};

/// The cells, row by row, by their upper left corners.
class ITableCells : public IArray<ITableCell> {
public:
    virtual ITableBlock* GetTable() const = 0;
    /// The number of the cell at a place.
    virtual int32_t FindCellIndex(GridPosition position) const = 0;

    /// Makes one cell of the rectangle, which must not cut through any. It keeps the contents of the first one.
    virtual void MergeCells(const GridRect& rect) = 0;
    /// Whether the rectangle covers two cells or more, each of them whole.
    virtual bool CanMergeCells(const GridRect& rect) const = 0;
    /// Divides all cells in the rectangle into single ones, each with a copy of the contents.
    virtual void SplitCells(const GridRect& rect) = 0;

    // Joins neighbours of equal height across the vertical separators between the two, or neighbours of equal width
    // across the horizontal ones.
    virtual void MergeColumns(int32_t first, int32_t last) = 0;
    virtual bool CanMergeColumns(int32_t first, int32_t last) const = 0;
    virtual void MergeRows(int32_t first, int32_t last) = 0;
    virtual bool CanMergeRows(int32_t first, int32_t last) const = 0;
};

class ITableSeparator : public virtual VObj::IObject {
public:
    /// An inner separator may go anywhere between its neighbours.
    KAVARI_OPTION(int32_t, Position);
    virtual int32_t GetSegmentType(int32_t index) const = 0;
    /// Changes the kind of the border along the segments; it neither opens nor closes one.
    virtual void SetSegmentType(int32_t type, const VObj::CInterval& segments) = 0;
    virtual ITableBlock& GetTable() const = 0;
    virtual bool IsHorizontal() const = 0;
};

/// The separators of one direction, by position.
class ITableSeparators : public IArray<ITableSeparator> {
public:
    /// Adds one across the whole table and gives its number. Cells that it cuts have copies of their contents on both
    /// sides.
    virtual int32_t Add(int32_t position) = 0;
    /// Deletes an inner separator. Cells above it, or left of it, take in what is on its other side.
    virtual void Delete(int32_t index) = 0;
};

/// Hears of changes to the grid at the moment they are made. An edit may have several steps: a listener must not edit
/// the table from here.
class ITableBlockNotification {
public:
    virtual ~ITableBlockNotification() = default;

    virtual void OnCellBlockChanged(ITableBlock&, int32_t /*cell*/, IBlock& /*previous*/) {}
    /// The cells that the new separator crosses are still whole.
    virtual void OnVerticalSeparatorInserted(ITableBlock&, int32_t /*separator*/) {}
    virtual void OnHorizontalSeparatorInserted(ITableBlock&, int32_t /*separator*/) {}
    virtual void OnVerticalSeparatorRemoved(ITableBlock&, int32_t /*separator*/) {}
    virtual void OnHorizontalSeparatorRemoved(ITableBlock&, int32_t /*separator*/) {}
    virtual void OnCellsMerged(ITableBlock&, int32_t /*cell*/) {}
    virtual void OnCellSplitVertically(ITableBlock&, int32_t /*left*/, int32_t /*right*/, int32_t /*separator*/) {}
    virtual void OnCellSplitHorizontally(ITableBlock&, int32_t /*upper*/, int32_t /*lower*/, int32_t /*separator*/) {}
};

class ITableBlock : public virtual IBlock, public virtual INotifySource<ITableBlockNotification> {
public:
    using IBlock::AddListener;
    using IBlock::RemoveListener;
    using INotifySource<ITableBlockNotification>::AddListener;
    using INotifySource<ITableBlockNotification>::RemoveListener;

    virtual ITableCells& GetCells() = 0;
    virtual ITableSeparators& GetVerticalSeparators() = 0;
    virtual ITableSeparators& GetHorizontalSeparators() = 0;

    /// The number of the cell at a place.
    virtual int32_t FindCell(GridPosition position) const = 0;
    /// The place of the grid at a point of the image, which must lie within the outer border.
    virtual GridPosition GetCellPosition(VObj::CPoint point) const = 0;
    /// Divides the table anew by these inner separators, given in any order. Every cell gets a copy of the block, or an
    /// empty one without it.
    virtual void SetGrid(const VObj::CArray<int32_t>& horizontal, const VObj::CArray<int32_t>& vertical,
                         const IBlock* contents) = 0;
};

}  // namespace Kavari
