#pragma once

#include "Layout/Tables/TableGrid.h"

namespace Kavari {

class CTableBlock;

/// Belongs to its table until it is deleted.
class CTableSeparator final : public ITableSeparator {
public:
    CTableSeparator(CTableBlock& owner, EAxis ownAxis, int32_t initialPosition, VObj::CArray<int32_t> initialSegments)
        : table(&owner), axis(ownAxis), position(initialPosition), segments(std::move(initialSegments)) {}

    int32_t GetPosition() const override { return position; }
    void SetPosition(int32_t newPosition) override;
    int32_t GetSegmentType(int32_t index) const override;
    void SetSegmentType(int32_t type, const VObj::CInterval& span) override;
    ITableBlock& GetTable() const override;
    bool IsHorizontal() const override;

    const VObj::CArray<int32_t>& GetSegments() const noexcept { return segments; }
    /// Gives all segments their kinds in one change. Borders stay borders.
    void SetSegments(const VObj::CArray<int32_t>& kinds);

private:
    friend class CTableSeparators;

    /// Null once the separator is deleted.
    CTableBlock* table;
    const EAxis axis;
    int32_t position;
    VObj::CArray<int32_t> segments;

    CTableBlock& GetOwner() const;
    template <class Action>
    void Edit(Action&& edit);
};

class CTableSeparators final : public ITableSeparators {
public:
    /// The two outer separators of a new table.
    CTableSeparators(CTableBlock& owner, EAxis ownAxis);
    /// The table is going.
    void Leave() noexcept;

    int32_t GetCount() const override { return static_cast<int32_t>(separators.size()); }
    CTableSeparator* GetAt(int32_t index) const override;
    int32_t Add(int32_t position) override;
    void Delete(int32_t index) override;

    VObj::CArray<int32_t> GetPositions() const;
    int32_t GetPosition(int32_t index) const { return GetAt(index)->position; }
    /// The number of columns or rows.
    int32_t GetIntervalCount() const { return GetCount() - 1; }
    /// The column or row at a position. One that is not between the outer separators is an internal error.
    int32_t FindInterval(int32_t position) const;
    int32_t IndexOf(const CTableSeparator& separator) const;
    bool IsInner(int32_t index) const { return index > 0 && index < GetIntervalCount(); }
    /// Whether these could be the positions of all separators, without moving the outer ones.
    bool CanBecome(const VObj::CArray<int32_t>& positions) const;
    /// The same for those of the inner ones, in any order.
    bool CanHaveInner(VObj::CArray<int32_t> positions) const;
    /// Whether the separator is a border all along the span; whether it is one nowhere.
    bool IsBorder(int32_t index, const VObj::CInterval& span) const;
    bool IsBorderless(int32_t index) const;

    // The steps of edits. They neither look after the cells nor tell anybody.

    /// Without borders.
    void Insert(int32_t index, int32_t position);
    void Remove(int32_t index);
    /// A separator across was inserted, or removed, at the index. Both halves of a segment have its kind.
    void InsertSegments(int32_t index);
    void RemoveSegments(int32_t index);
    void SetPosition(int32_t index, int32_t position) { GetAt(index)->position = position; }
    void SetSegments(int32_t index, const VObj::CInterval& span, int32_t kind);

private:
    /// Null once the table is gone.
    CTableBlock* table;
    const EAxis axis;
    VObj::CArray<VObj::CPtr<CTableSeparator>> separators;
};

}  // namespace Kavari
