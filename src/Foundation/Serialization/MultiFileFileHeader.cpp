/// The stored form:
///
///     version        0
///     change record  of CFastSerializeHelper, around the rest
///     slots          of CChangeTree, two below each; an entry's record is
///         version    0
///         id         uint32, 0xFFFFFFFF without a stream
///         offset     int64, where the entry before ends
///         allocated  int64, the length of the region
///         used       int64, the length of the stream, or of one that was left and not overwritten yet

#include "Foundation/Serialization/MultiFileFileHeader.h"

#include <algorithm>

namespace Kavari {

using VObj::Verify;

namespace {

constexpr int64_t LargestDataLength = int64_t{1} << 62;

// Where a damaged table has its entries.
constexpr int64_t SlotsStart = 1 + 9 + 8;
constexpr int64_t SlotWidth = 40;
constexpr int64_t EntryStart = 8 + 1;

void SerializeEntry(VObj::CArchive& archive, CMultiFileFileHeader::CEntry& entry) {
    archive.SerializeVersion(0);
    archive.Serialize(entry.id, entry.offset, entry.allocated, entry.used);
}

}  // namespace

int CMultiFileFileHeader::Find(uint32_t id) const {
    const auto found = ids.find(id);
    return found == ids.end() ? -1 : found->second;
}

VObj::CArray<uint32_t> CMultiFileFileHeader::FindStreamsBeyond(int64_t length) const {
    VObj::CArray<uint32_t> found;
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
        const bool isStream = entry->id != FreeId && entry->used > 0;
        if (isStream && entry->offset + entry->used <= length) {
            break;  // as do all before it
        }
        if (isStream) {
            found.push_back(entry->id);
        }
    }
    return found;
}

int CMultiFileFileHeader::TakeFreeRegion(int64_t size) {
    const auto shortest = freeLengths.lower_bound({size, 0});
    if (shortest == freeLengths.end()) {
        return -1;
    }
    const int first = shortest->second;
    int last = first;
    while (Entry(last).End() - Entry(first).offset < size) {
        ++last;
    }
    if (last != first) {
        const int64_t end = Entry(last).End();
        for (int joined = first + 1; joined <= last; ++joined) {
            if (const int64_t left = std::exchange(Entry(joined).used, 0); left > 0) {
                Entry(first).used = Entry(joined).offset + left - Entry(first).offset;
            }
            Entry(joined).offset = end;
            Entry(joined).allocated = 0;
            slots.MarkChanged(joined);
        }
        Entry(first).allocated = end - Entry(first).offset;
        slots.MarkChanged(first);
    }
    return first;
}

int CMultiFileFileHeader::AppendEntry(int64_t allocated) {
    const int64_t offset = entries.empty() ? 0 : entries.back().End();
    entries.push_back({.offset = offset, .allocated = allocated});
    const int index = slots.Append();
    AddReusable(index);
    return index;
}

void CMultiFileFileHeader::AssignId(int index, uint32_t id, int64_t used) {
    Verify(id != FreeId && GetEntry(index).isReusable && used <= GetEntry(index).allocated);
    if (Find(id) >= 0) {
        FreeEntry(id);
    }
    RemoveReusable(index);
    ids.emplace(id, index);
    Entry(index).id = id;
    Entry(index).used = used;
    slots.MarkChanged(index);
}

void CMultiFileFileHeader::RenameStream(uint32_t from, uint32_t to) {
    const int index = Find(from);
    Verify(index >= 0 && to != FreeId && to != from);
    if (Find(to) >= 0) {
        FreeEntry(to);
    }
    ids.erase(from);
    ids.emplace(to, index);
    Entry(index).id = to;
    slots.MarkChanged(index);
}

void CMultiFileFileHeader::FreeEntry(uint32_t id) {
    const int index = Find(id);
    Verify(index >= 0);
    ids.erase(id);
    Entry(index).id = FreeId;
    slots.MarkChanged(index);
    sizeLeft += Entry(index).allocated;
}

void CMultiFileFileHeader::ReuseRegions() {
    for (int index = 0; index < slots.Count(); ++index) {
        if (Entry(index).id == FreeId && !Entry(index).isReusable) {
            AddReusable(index);
        }
    }
    sizeLeft = 0;
}

VObj::CArray<std::pair<int64_t, int64_t>> CMultiFileFileHeader::TakeLeftStreams() {
    VObj::CArray<std::pair<int64_t, int64_t>> left;
    for (int index = 0; index < slots.Count(); ++index) {
        CEntry& entry = Entry(index);
        if (entry.id == FreeId && entry.used != 0) {
            left.emplace_back(entry.offset, std::clamp<int64_t>(entry.used, 0, entry.allocated));
            entry.used = 0;
            slots.MarkChanged(index);
        }
    }
    return left;
}

void CMultiFileFileHeader::Reset() {
    *this = CMultiFileFileHeader();
}

void CMultiFileFileHeader::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    if (slots.IsChanged()) {
        record.MarkChanged();
    }
    CLoadedEntries loaded;
    record.Serialize(archive, CFastSerializeHelper::EGrowth::Exact, [&](CFastSerializeHelper::EContent content) {
        slots.Serialize(archive, content == CFastSerializeHelper::EContent::Moved, [&](int index) {
            SerializeEntry(archive, archive.IsStoring() ? Entry(index) : loaded.emplace_back(index, CEntry{}).second);
        });
        archive.Check(archive.IsStoring() || archive.Remaining() == 0);
    });
    TakeOver(loaded, archive);
}

/// Regions follow each other without gaps, so what was damaged of an entry shows where it meets its neighbours: one
/// that agrees with neither is given up, and so are two that claim the same stream.
bool CMultiFileFileHeader::Recover(VObj::CArchive& archive, int64_t dataLength) {
    Reset();
    VObj::CArray<CEntry> stored;
    for (archive.Seek(SlotsStart, VObj::CArchive::EOrigin::Current); archive.Remaining() >= SlotWidth;) {
        const int64_t next = archive.Position() + SlotWidth;
        archive.Seek(EntryStart, VObj::CArchive::EOrigin::Current);
        CEntry& entry = stored.emplace_back();
        archive.Serialize(entry.id, entry.offset, entry.allocated, entry.used);
        archive.Seek(next);
        const bool isPossible = entry.offset >= 0 && entry.offset <= dataLength && entry.used >= 0 &&
                                entry.used <= dataLength - entry.offset && entry.allocated >= 0 &&
                                entry.allocated <= LargestDataLength;
        entry = isPossible ? entry : CEntry{.offset = -1};
    }
    int64_t end = 0;
    for (std::size_t i = 0; i < stored.size(); ++i) {
        const CEntry& entry = stored[i];
        const bool isStartKnown = entry.offset == (i == 0 ? 0 : stored[i - 1].End());
        const bool isLast = i + 1 == stored.size();
        const bool isEndKnown = !isLast && entry.End() == stored[i + 1].offset;
        const bool isAtEndOfFile = isLast && entry.offset < dataLength && entry.End() >= dataLength;
        if (entry.offset < end || !(isStartKnown || isEndKnown || isAtEndOfFile)) {
            continue;
        }
        if (entry.offset > end) {
            AppendEntry(entry.offset - end);
        }
        const int index = AppendEntry(isEndKnown ? entry.allocated : entry.used);
        end = GetEntry(index).End();
        if (Find(entry.id) >= 0) {
            FreeEntry(entry.id);
        } else if (entry.id != FreeId && entry.used <= GetEntry(index).allocated) {
            AssignId(index, entry.id, entry.used);
        }
    }
    return !ids.empty();
}

/// Puts entries, in the order of the table, in the place of those that were there. The new slots must
/// all be among them.
void CMultiFileFileHeader::TakeOver(const CLoadedEntries& loaded, const VObj::CArchive& archive) {
    const auto isNew = [this](const auto& each) { return each.first >= std::ssize(entries); };
    archive.Check(std::ranges::count_if(loaded, isNew) == slots.Count() - std::ssize(entries));
    for (const auto& [index, entry] : loaded) {
        if (index < static_cast<int>(entries.size())) {
            if (Entry(index).isReusable) {
                RemoveReusable(index);
            }
            ids.erase(Entry(index).id);
        }
    }
    entries.resize(static_cast<std::size_t>(slots.Count()));
    for (const auto& [index, entry] : loaded) {
        Entry(index) = entry;
    }
    for (const auto& [index, entry] : loaded) {
        archive.Check(IsInPlace(index) && (index + 1 == slots.Count() || IsInPlace(index + 1)));
        if (entry.id == FreeId) {
            sizeLeft += entry.allocated;
        } else {
            archive.Check(entry.used >= 0 && entry.used <= entry.allocated && ids.emplace(entry.id, index).second);
        }
    }
}

bool CMultiFileFileHeader::IsInPlace(int index) const noexcept {
    const CEntry& entry = entries[static_cast<std::size_t>(index)];
    const int64_t offset = index == 0 ? 0 : entries[static_cast<std::size_t>(index) - 1].End();
    return entry.offset == offset && entry.allocated >= 0 && entry.allocated <= LargestDataLength - offset;
}

void CMultiFileFileHeader::AddReusable(int index) {
    Entry(index).isReusable = true;
    int first = index;
    int end = index + 1;
    auto next = freeRuns.lower_bound(index);
    if (next != freeRuns.end() && next->first == end) {
        end = next->second;
        next = RemoveRun(next);
    }
    if (next != freeRuns.begin() && std::prev(next)->second == index) {
        first = std::prev(next)->first;
        RemoveRun(std::prev(next));
    }
    AddRun(first, end);
}

void CMultiFileFileHeader::RemoveReusable(int index) {
    Entry(index).isReusable = false;
    const auto run = std::prev(freeRuns.upper_bound(index));
    const auto [first, end] = *run;
    RemoveRun(run);
    AddRun(first, index);
    AddRun(index + 1, end);
}

void CMultiFileFileHeader::AddRun(int first, int end) {
    if (first < end) {
        freeRuns.emplace(first, end);
        freeLengths.emplace(RunLength(first, end), first);
    }
}

CMultiFileFileHeader::CRuns::iterator CMultiFileFileHeader::RemoveRun(CRuns::iterator run) {
    freeLengths.erase({RunLength(run->first, run->second), run->first});
    return freeRuns.erase(run);
}

int64_t CMultiFileFileHeader::RunLength(int first, int end) const {
    return GetEntry(end - 1).End() - GetEntry(first).offset;
}

}  // namespace Kavari
