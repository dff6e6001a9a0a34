#pragma once

#include "Layout/BlockImpl.h"
#include "Layout/Tables/TableGrid.h"

namespace Kavari {

class CTableBlock;

/// Whether blocks of the kind may be the contents of a cell.
constexpr bool IsCellBlockType(TBlockType type) {
    constexpr VObj::CEnumSet<TBlockType> allowed{TBlockType::Text, TBlockType::RasterPicture, TBlockType::VectorPicture,
                                                 TBlockType::Barcode};
    return allowed.Has(type);
}

// Blocks for cells, in no layout yet. They have identifiers of their own.

/// An empty one.
VObj::CPtr<CBlockImpl> CreateCellBlock(TBlockType type);
VObj::CPtr<CBlockImpl> CopyCellBlock(const IBlock& block);

/// Belongs to its table until an edit replaces it. The region of its block is always its place in the image.
class CTableCell final : public ITableCell {
public:
    /// The parameter goes with type 1. Both are set one after the other, so they may not fit for a while.
    struct CSegmentation {
        int32_t type = 0;
        int32_t parameter = -1;

        bool IsValid() const { return type >= 0 && type <= 3 && parameter >= -1; }
        /// Whether the two go together.
        bool DoFit() const { return (type == 1) == (parameter >= 0); }
        bool operator==(const CSegmentation&) const = default;
    };

    CTableCell(CTableBlock& owner, const GridRect& initialRect, VObj::CPtr<CBlockImpl> contents)
        : table(&owner), rect(initialRect), block(std::move(contents)) {}

    CBlockImpl& GetBlock() const override { return *block; }
    void SetBlock(const IBlock& newBlock) override;
    void SetBlockType(TBlockType type) override;
    GridRect GetGridRect() const override { return rect; }
    ITableBlock* GetTable() const override;
    int32_t GetSegmentationType() const override { return segmentation.type; }
    void SetSegmentationType(int32_t type) override { SetSegmentation({type, segmentation.parameter}); }
    int32_t GetSegmentationParameter() const override { return segmentation.parameter; }
    void SetSegmentationParameter(int32_t parameter) override { SetSegmentation({segmentation.type, parameter}); }

    const CSegmentation& GetSegmentation() const noexcept { return segmentation; }
    void SetSegmentation(const CSegmentation& value);
    /// After loading.
    void MakeSegmentationFit();

private:
    friend class CTableCells;

    /// Null once the cell is replaced.
    CTableBlock* table;
    GridRect rect;
    VObj::CPtr<CBlockImpl> block;
    CSegmentation segmentation;

    void PutBlock(const VObj::CPtr<CBlockImpl>& newBlock);
    void Replace(VObj::CPtr<CBlockImpl> newBlock);
    void Leave() noexcept;
};

/// The cells in order, and the cell at each place of the grid.
class CTableCells final : public ITableCells {
public:
    /// The only cell of a new table.
    CTableCells(CTableBlock& owner, VObj::CPtr<CBlockImpl> contents);
    /// The table is going.
    void Leave() noexcept;

    int32_t GetCount() const override { return static_cast<int32_t>(cells.size()); }
    CTableCell* GetAt(int32_t index) const override;
    ITableBlock* GetTable() const override;
    int32_t FindCellIndex(GridPosition position) const override { return IndexOf(At(position)); }
    void MergeCells(const GridRect& rect) override;
    bool CanMergeCells(const GridRect& rect) const override;
    void SplitCells(const GridRect& rect) override;
    void MergeColumns(int32_t first, int32_t last) override { MergeAlong(EAxis::X, first, last); }
    bool CanMergeColumns(int32_t first, int32_t last) const override { return CanMergeAlong(EAxis::X, first, last); }
    void MergeRows(int32_t first, int32_t last) override { MergeAlong(EAxis::Y, first, last); }
    bool CanMergeRows(int32_t first, int32_t last) const override { return CanMergeAlong(EAxis::Y, first, last); }

    /// The cell at a place. One outside the grid is an internal error.
    CTableCell& At(GridPosition position) const;
    int32_t IndexOf(const CTableCell& cell) const;
    /// All columns and rows.
    GridRect GetGridRect() const { return {0, 0, columnCount, rowCount}; }
    /// Whether the rectangle lies in the grid and cuts through no cell.
    bool IsWhole(const GridRect& rect) const;
    /// The rectangle must be whole.
    CTableGridPart Describe(const GridRect& rect) const;

    // The steps of edits. They neither look after the separators nor tell anybody.

    /// Puts these cells, whose blocks belong to the table already, in the place of those in the rectangle.
    void Replace(const GridRect& rect, std::initializer_list<VObj::CPtr<CTableCell>> newCells);
    void ReplaceBlock(CTableCell& cell, VObj::CPtr<CBlockImpl> newBlock) { cell.Replace(std::move(newBlock)); }
    /// A separator was added or removed. Cells that end at a new one or behind it end one further, and so on. All lose
    /// what is known of their segmentation.
    void Renumber(EAxis axis, int32_t separator, int32_t shift);

private:
    /// Null once the table is gone.
    CTableBlock* table;
    VObj::CArray<VObj::CPtr<CTableCell>> cells;
    /// By row and column.
    VObj::CArray<VObj::CArray<CTableCell*>> places;
    int32_t columnCount = 1;
    int32_t rowCount = 1;

    CTableBlock& GetOwner() const;
    void Mark(CTableCell& cell);
    /// Those of more than one place, column by column.
    VObj::CArray<VObj::CPtr<CTableCell>> GetLargeCells(const GridRect& rect) const;
    /// The next cell on the axis, if the two are alike across it and meet between the two separators; null otherwise.
    const CTableCell* GetJoined(const CTableCell& cell, EAxis axis, int32_t first, int32_t last) const;
    /// What runs of cells that may be joined become, in the order of cells.
    VObj::CArray<GridRect> GetMergedRuns(EAxis axis, int32_t first, int32_t last) const;
    void MergeAlong(EAxis axis, int32_t first, int32_t last);
    bool CanMergeAlong(EAxis axis, int32_t first, int32_t last) const;
};

}  // namespace Kavari
