#pragma once

#include <VObj/Archive/Archive.h>

#include <functional>

namespace Kavari {

/// Finds the changed records of a large table without looking at the others.
///
/// Every record has a slot of the same width in the file, so that it can be rewritten in place. The
/// slots form a tree in which each one tells whether anything below it has changed: by marks in
/// memory to whoever writes, by counters in the file to whoever reads. The owner keeps the records
/// and serialises those it is asked for.
class CChangeTree {
public:
    /// Reads or writes the record of one slot.
    using RecordFunction = std::function<void(int index)>;

    /// `slotsBelow` slots hang directly below each; the width grows in steps when a record needs it.
    CChangeTree(int slotsBelow, int32_t firstWidth, int32_t stepOfWidth) noexcept
        : fanOut(slotsBelow), initialWidth(firstWidth), widthStep(stepOfWidth), width(firstWidth) {}

    /// Forgets all slots.
    void Reset() noexcept;
    int Count() const noexcept { return static_cast<int>(slots.size()); }
    /// Adds a changed slot and answers its index.
    int Append();
    void MarkChanged(int index) { Mark(index, true); }
    bool IsChanged() const noexcept { return !slots.empty() && slots.front().IsMarked(); }

    /// Writes the changed records, or all of them, or reads those that somebody else has written
    /// since. Reading may add slots. The mark of a slot is gone when its record's turn comes; the
    /// owner may set it again to have its own record written next time.
    void Serialize(VObj::CArchive& archive, bool writeAll, const RecordFunction& record);

private:
    struct CSlot {
        int32_t changes = 0;
        int32_t changesBelow = 0;
        bool isChanged = false;
        bool isChangedBelow = false;

        bool IsMarked() const noexcept { return isChanged || isChangedBelow; }
    };
    struct CChanges {
        bool isRecordNew;
        bool isAnyNewBelow;
    };

    int fanOut;
    int32_t initialWidth;
    int32_t widthStep;
    int32_t width;
    VObj::CArray<CSlot> slots;

    std::span<CSlot> Below(std::size_t index) noexcept;
    void Mark(int index, bool isChanged);
    int64_t SerializeSlots(VObj::CArchive& archive, bool writeAll, const RecordFunction& record);
    CChanges SerializeCounters(VObj::CArchive& archive, bool writeAll, std::size_t index);
};

}  // namespace Kavari
