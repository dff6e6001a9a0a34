/// The stored form:
///
///     slot count   int32
///     slot width   int32, only when there are slots
///     slots        each as wide as that:
///         changes        int32, from 1; raised whenever the record is written
///         changes below  int32, from 1 when there are slots below; raised with any of them
///         record         the owner's, followed by whatever the file held there before
///
/// The slots below slot i are fanOut * i + 1 to fanOut * i + fanOut.

#include "Foundation/Serialization/ChangeTree.h"

#include "Foundation/Serialization/FastSerializeHelper.h"

#include <algorithm>

namespace Kavari {

void CChangeTree::Reset() noexcept {
    width = initialWidth;
    slots.clear();
}

int CChangeTree::Append() {
    slots.emplace_back();
    MarkChanged(Count() - 1);
    return Count() - 1;
}

std::span<CChangeTree::CSlot> CChangeTree::Below(std::size_t index) noexcept {
    const std::size_t first = std::min(index * static_cast<std::size_t>(fanOut) + 1, slots.size());
    return std::span(slots).subspan(first, std::min(static_cast<std::size_t>(fanOut), slots.size() - first));
}

void CChangeTree::Mark(int index, bool isChanged) {
    CSlot& marked = slots.at(static_cast<std::size_t>(index));
    if (marked.isChanged == isChanged) {
        return;
    }
    marked.isChanged = isChanged;
    while (index > 0) {
        index = (index - 1) / fanOut;
        CSlot& above = slots[static_cast<std::size_t>(index)];
        const bool isChangedBelow = std::ranges::any_of(Below(static_cast<std::size_t>(index)), &CSlot::IsMarked);
        if (above.isChangedBelow == isChangedBelow) {
            return;
        }
        above.isChangedBelow = isChangedBelow;
    }
}

void CChangeTree::Serialize(VObj::CArchive& archive, bool writeAll, const RecordFunction& record) {
    const std::size_t count = archive.SerializeCount(slots.size());
    archive.Check(count >= slots.size());
    if (count == 0) {
        return;
    }
    const int64_t widthPosition = archive.Position();
    archive.Serialize(width);
    if (archive.IsLoading()) {
        archive.Check(width >= initialWidth && width % widthStep == 0);
        archive.CheckCount(static_cast<int64_t>(count), static_cast<std::size_t>(width));
        slots.resize(count);
    }
    const int64_t longest = SerializeSlots(archive, writeAll, record);
    if (longest > width) {
        width = static_cast<int32_t>((longest + widthStep - 1) / widthStep * widthStep);
        archive.Seek(widthPosition);
        archive.Store(width);
        VObj::Verify(SerializeSlots(archive, true, record) <= width);
    }
    archive.Seek(widthPosition + static_cast<int64_t>(sizeof(width)) + static_cast<int64_t>(count) * width);
}

/// Answers how many bytes the longest record needs with its counters.
int64_t CChangeTree::SerializeSlots(VObj::CArchive& archive, bool writeAll, const RecordFunction& record) {
    const int64_t start = archive.Position();
    int64_t longest = 0;
    // Level by level, which is also the order of the file.
    VObj::CArray<std::size_t> waiting{0};
    for (std::size_t next = 0; next < waiting.size(); ++next) {
        const std::size_t index = waiting[next];
        if (archive.IsStoring() && !writeAll && !slots[index].IsMarked()) {
            continue;
        }
        const int64_t position = start + static_cast<int64_t>(index) * width;
        archive.Seek(position);
        const auto [isRecordNew, isAnyNewBelow] = SerializeCounters(archive, writeAll, index);
        if (isRecordNew) {
            Mark(static_cast<int>(index), false);
            record(static_cast<int>(index));
            longest = std::max(longest, archive.Position() - position);
            archive.Check(archive.IsStoring() || longest <= width);
        }
        for (std::size_t i = 0; isAnyNewBelow && i < Below(index).size(); ++i) {
            waiting.push_back(index * static_cast<std::size_t>(fanOut) + 1 + i);
        }
    }
    return longest;
}

CChangeTree::CChanges CChangeTree::SerializeCounters(VObj::CArchive& archive, bool writeAll, std::size_t index) {
    CSlot& slot = slots[index];
    const CSlot before = slot;
    if (archive.IsStoring() && (writeAll || slot.isChanged)) {
        slot.changes = NextChange(slot.changes);
    }
    if (archive.IsStoring() && (writeAll || slot.isChangedBelow)) {
        slot.changesBelow = NextChange(slot.changesBelow);
    }
    archive.Serialize(slot.changes, slot.changesBelow);
    archive.Check(slot.changes > 0 && (slot.changesBelow > 0 || Below(index).empty()));
    return {slot.changes != before.changes, slot.changesBelow != before.changesBelow};
}

}  // namespace Kavari
