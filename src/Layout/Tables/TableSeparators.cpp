/*
 * Keeps the grid lines of a table. CTableSeparators holds those of one axis in order of position,
 * and each CTableSeparator has one segment kind for every interval of the other axis. Public edits
 * pass through the table, or through Edit, which records an undo event. The step methods at the
 * end change only the arrays, so their caller must keep both axes in step: a separator inserted on
 * one axis needs InsertSegments on the other. A separator that was deleted, or whose table is
 * gone, has a null table and fails verification when edited.
 */
#include "Layout/Tables/TableSeparators.h"

#include "Layout/Tables/TableBlockModifier.h"
#include "Layout/Tables/TableUndoEvents.h"

#include <algorithm>

namespace Kavari {

using VObj::Verify;

namespace {

bool IsBorderKind(int32_t segmentType) {
    return segmentType != SegmentType::None;
}

// The span is half-open and is checked before iterators are made from it. With 3 segments, 1 to 3
// gives the last two, 1 to 4 fails, and an empty span passes.
auto GetSpan(VObj::CArray<int32_t>& segments, const VObj::CInterval& span) {
    Verify(span.begin >= 0 && span.begin <= span.end && static_cast<std::size_t>(span.end) <= segments.size());
    return std::span(segments.begin() + span.begin, segments.begin() + span.end);
}

}  // namespace

// One separator

CTableBlock& CTableSeparator::GetOwner() const {
    Verify(table != nullptr);
    return *table;
}

ITableBlock& CTableSeparator::GetTable() const {
    return GetOwner();
}

bool CTableSeparator::IsHorizontal() const {
    Verify(table != nullptr);
    return axis == EAxis::Y;
}

void CTableSeparator::SetPosition(int32_t newPosition) {
    // Fetched before the comparison, so a deleted separator fails even if the position would not
    // change.
    CTableBlock& owner = GetOwner();
    if (newPosition != position) {
        owner.MoveSeparator(axis, owner.GetSeparators(axis).IndexOf(*this), newPosition);
    }
}

int32_t CTableSeparator::GetSegmentType(int32_t index) const {
    Verify(index >= 0 && static_cast<std::size_t>(index) < segments.size());
    return segments[static_cast<std::size_t>(index)];
}

void CTableSeparator::SetSegmentType(int32_t type, const VObj::CInterval& span) {
    // GetSpan would accept an empty span, so it is refused here.
    Verify(span.begin < span.end);
    Edit([&](VObj::CArray<int32_t>& kinds) { std::ranges::fill(GetSpan(kinds, span), type); });
}

void CTableSeparator::SetSegments(const VObj::CArray<int32_t>& kinds) {
    Edit([&](VObj::CArray<int32_t>& edited) { edited = kinds; });
}

/// Listeners may change other segments before.
template <class Action>
void CTableSeparator::Edit(Action&& edit) {
    // Works on a copy, so a refused edit leaves the segments alone. Comparing by IsBorderKind lets
    // a border take another kind, but fails if a segment gains or loses its border or if the
    // number of segments differs.
    const auto getEdited = [&] {
        VObj::CArray<int32_t> edited = segments;
        edit(edited);
        Verify(table != nullptr && std::ranges::equal(edited, segments, {}, IsBorderKind, IsBorderKind));
        return edited;
    };
    // An edit without effect neither notifies nor leaves an undo event.
    if (getEdited() == segments) {
        return;
    }
    // Listeners may drop the last other reference to this separator while the method still runs.
    const VObj::CPtr<CTableSeparator> self(this);
    CBlockNotifyHelper scope(table, TBlockChangeKind::Data);
    // Computed again from the segments as the listeners left them. This also verifies again that
    // the separator still has its table.
    VObj::CArray<int32_t> edited = getEdited();
    const int32_t index = table->GetSeparators(axis).IndexOf(*this);
    GridRect line = table->GetCells().GetGridRect();
    // Shrinks the table's rectangle to the line itself. For the vertical separator 1 of a table
    // with 3 columns and 2 rows, it begins and ends at 1 on X and goes from 0 to 2 on Y.
    line.*BeginOn(axis) = line.*EndOn(axis) = index;
    // Must come before the assignment, because the event copies the segments that it finds.
    table->Record<CTableSeparatorTypeUndoEvent>(line, axis, index);
    segments = std::move(edited);
    scope.Close();
}

// All of a direction

CTableSeparators::CTableSeparators(CTableBlock& owner, EAxis ownAxis) : table(&owner), axis(ownAxis) {
    // Both lie at position 0 with a single border segment, so a new table is one cell without
    // area.
    for (int i = 0; i < 2; ++i) {
        separators.push_back(
            VObj::Make<CTableSeparator>(owner, axis, 0, VObj::CArray<int32_t>(1, int32_t{SegmentType::Border})));
    }
}

void CTableSeparators::Leave() noexcept {
    table = nullptr;
    // Others may still hold separators, which must not keep a dangling pointer to the table.
    for (const auto& separator : separators) {
        separator->table = nullptr;
    }
}

CTableSeparator* CTableSeparators::GetAt(int32_t index) const {
    Verify(index >= 0 && index < GetCount());
    return separators[static_cast<std::size_t>(index)].Get();
}

int32_t CTableSeparators::Add(int32_t position) {
    Verify(table != nullptr);
    // Tests the list as it would be afterwards. With separators at 0, 50 and 100, adding 50 fails
    // because positions must rise strictly, and adding 120 fails because the last would no longer
    // be 100.
    const auto verify = [&] {
        VObj::CArray<int32_t> positions = GetPositions();
        positions.insert(std::ranges::upper_bound(positions, position), position);
        Verify(CanBecome(positions));
    };
    int32_t index = 0;
    EditGrid(*table, verify, [&](CTableBlockModifier& modifier) {
        index = modifier.AddSeparator(axis, position, CTableBlockModifier::EContents::Copied);
    });
    return index;
}

void CTableSeparators::Delete(int32_t index) {
    Verify(table != nullptr);
    EditGrid(
        *table, [&] { Verify(IsInner(index)); },
        [&](CTableBlockModifier& modifier) {
            modifier.DeleteSeparator(axis, index, CTableBlockModifier::EKept::First);
        });
}

VObj::CArray<int32_t> CTableSeparators::GetPositions() const {
    VObj::CArray<int32_t> positions;
    for (const auto& separator : separators) {
        positions.push_back(separator->position);
    }
    return positions;
}

int32_t CTableSeparators::FindInterval(int32_t position) const {
    Verify(position >= separators.front()->position && position < separators.back()->position);
    // Finds the first separator beyond the position; the interval begins one before it. With 0, 50
    // and 100, position 49 gives 0 and position 50 gives 1.
    const auto next = std::ranges::upper_bound(separators, position, {}, [](const auto& s) { return s->position; });
    return static_cast<int32_t>(next - separators.begin()) - 1;
}

int32_t CTableSeparators::IndexOf(const CTableSeparator& separator) const {
    const auto found = std::ranges::find_if(separators, [&](const auto& present) { return present == &separator; });
    Verify(found != separators.end());
    return static_cast<int32_t>(found - separators.begin());
}

bool CTableSeparators::CanHaveInner(VObj::CArray<int32_t> positions) const {
    positions.push_back(separators.front()->position);
    positions.push_back(separators.back()->position);
    // An inner position equal to an outer one ends up beside it and fails the test for strict
    // order.
    std::ranges::sort(positions);
    return CanBecome(positions);
}

bool CTableSeparators::CanBecome(const VObj::CArray<int32_t>& positions) const {
    const int32_t first = separators.front()->position;
    const int32_t last = separators.back()->position;
    const bool isInOrder = std::ranges::adjacent_find(positions, std::greater_equal()) == positions.end();
    // A table without area has no inner separators.
    return positions.size() >= 2 && positions.front() == first && positions.back() == last &&
           (isInOrder || (positions.size() == 2 && first == last));
}

bool CTableSeparators::IsBorder(int32_t index, const VObj::CInterval& span) const {
    // An empty span counts as a border.
    return std::ranges::all_of(GetSpan(GetAt(index)->segments, span), IsBorderKind);
}

bool CTableSeparators::IsBorderless(int32_t index) const {
    return std::ranges::none_of(GetAt(index)->segments, IsBorderKind);
}

// The steps of edits

void CTableSeparators::Insert(int32_t index, int32_t position) {
    // Takes the number of segments from the first separator, since all of an axis have equally
    // many.
    VObj::CArray<int32_t> segments(separators.front()->segments.size(), int32_t{SegmentType::None});
    separators.insert(separators.begin() + index,
                      VObj::Make<CTableSeparator>(*table, axis, position, std::move(segments)));
}

void CTableSeparators::Remove(int32_t index) {
    // Whoever still holds the separator can then tell that it is deleted.
    GetAt(index)->table = nullptr;
    separators.erase(separators.begin() + index);
}

void CTableSeparators::InsertSegments(int32_t index) {
    for (const auto& separator : separators) {
        auto& segments = separator->segments;
        // The separator across cuts the segment before the index in two. Kinds a, b with index 1
        // become a, a, b, so the index must be at least 1.
        const int32_t divided = segments[static_cast<std::size_t>(index) - 1];
        segments.insert(segments.begin() + index, divided);
    }
}

void CTableSeparators::RemoveSegments(int32_t index) {
    for (const auto& separator : separators) {
        // Drops the segment after the removed separator; the one before it now stands for both.
        separator->segments.erase(separator->segments.begin() + index);
    }
}

void CTableSeparators::SetSegments(int32_t index, const VObj::CInterval& span, int32_t kind) {
    // Unlike the separator's own SetSegments, this may make or remove borders, and it records
    // nothing.
    std::ranges::fill(GetSpan(GetAt(index)->segments, span), kind);
}

}  // namespace Kavari
