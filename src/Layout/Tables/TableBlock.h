#pragma once

#include "Layout/NotifySourceImpl.h"
#include "Layout/Tables/TableCells.h"
#include "Layout/Tables/TableSeparators.h"

/// Tables. The block has the cells and the separators, which are its grid (TableCells.h, TableSeparators.h); edits of
/// the grid are put together from the steps in TableBlockModifier.h.
namespace Kavari {

/// A new table has one cell, for text, and no area. The outer separators stand around the largest rectangle inside the
/// table's region.
class CTableBlock final : public CBlockImpl, public ITableBlock, public CNotifySourceImpl<ITableBlockNotification> {
public:
    static constexpr int32_t Version = 3;

    explicit CTableBlock(const CGuidBasedIdentifier& blockId);
    ~CTableBlock() override;

    using CBlockImpl::AddListener;
    using CBlockImpl::RemoveListener;
    using CNotifySourceImpl::AddListener;
    using CNotifySourceImpl::RemoveListener;

    ITableBlock& AsTableBlock() override { return *this; }
    CTableCells& GetCells() override { return *cells; }
    const CTableCells& GetCells() const { return *cells; }
    CTableSeparators& GetVerticalSeparators() override { return *verticalSeparators; }
    CTableSeparators& GetHorizontalSeparators() override { return *horizontalSeparators; }
    CTableSeparators& GetSeparators(EAxis axis) const {
        return axis == EAxis::X ? *verticalSeparators : *horizontalSeparators;
    }
    int32_t FindCell(GridPosition position) const override { return cells->FindCellIndex(position); }
    GridPosition GetCellPosition(VObj::CPoint point) const override {
        return {verticalSeparators->FindInterval(point.x), horizontalSeparators->FindInterval(point.y)};
    }
    void SetGrid(const VObj::CArray<int32_t>& horizontal, const VObj::CArray<int32_t>& vertical,
                 const IBlock* contents) override;

    std::size_t GetNestedCount() const noexcept override { return static_cast<std::size_t>(cells->GetCount()); }
    CBlockImpl& GetNested(std::size_t index) const override {
        return cells->GetAt(static_cast<int32_t>(index))->GetBlock();
    }
    /// Moves the grid when the region only moves. Otherwise inner separators that are left outside go.
    void ChangeRegion(VObj::CPtr<const Image::IRegion> newRegion) override;
    void SerializeKind(VObj::CArchive& archive, EStoredTexts texts) override;
    /// The state of a part of the grid, or of the whole table without one.
    void SerializeForUndo(VObj::CArchive& archive, const VObj::COptional<GridRect>& part);

    /// Looks over the whole table, for whoever has built it from what came from outside. Edits keep it valid.
    bool IsValid() const;

    // What cells, separators and edits need

    void MoveSeparator(EAxis axis, int32_t separator, int32_t position);
    /// Whether the block may be put into a cell: its identifiers must be free once what is nested in the leaving block,
    /// or that block of a cell itself, has gone.
    bool CanEnter(CBlockImpl& block, const CBlockImpl& leaving) const;
    VObj::CPtr<const Image::IRegion> GetCellRegion(const GridRect& rect) const;
    /// Adds an event to the history, unless the last event of the same step restores that part of the grid anyway. No
    /// part stands for the whole table.
    template <class Event, class... Arguments>
    void Record(const VObj::COptional<GridRect>& changedPart, const Arguments&... arguments) {
        if (Undo::IUndoManager* const history = GetUndoStack();
            history != nullptr && !IsKept(changedPart, history->GetLastEventInGroup())) {
            history->AddEvent(VObj::Make<Event>(*this, arguments...));
        }
    }
    template <class... Parameters>
    void Tell(void (ITableBlockNotification::*notice)(ITableBlock&, Parameters...),
              const std::type_identity_t<Parameters>&... arguments) {
        Notify(notice, *this, arguments...);
    }

private:
    friend class CTableBlockModifier;

    /// Blocks in cells with new regions, and their previous ones.
    using CRegionChanges = VObj::CArray<std::pair<VObj::CPtr<CBlockImpl>, VObj::CPtr<const Image::IRegion>>>;

    const VObj::CPtr<CTableSeparators> verticalSeparators = VObj::Make<CTableSeparators>(*this, EAxis::X);
    const VObj::CPtr<CTableSeparators> horizontalSeparators = VObj::Make<CTableSeparators>(*this, EAxis::Y);
    const VObj::CPtr<CTableCells> cells;
    bool isBeingModified = false;

    bool IsKept(const VObj::COptional<GridRect>& part, const Undo::IUndoEvent* lastEvent) const;
    /// When an edit is over, the listeners of the blocks may hear of it.
    void SendRegionChanges(const CRegionChanges& changes);
};

}  // namespace Kavari
