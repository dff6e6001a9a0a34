#pragma once

#include "Foundation/Serialization/ChangeTree.h"
#include "Foundation/Serialization/FastSerializeHelper.h"

#include <map>
#include <set>
#include <unordered_map>

namespace Kavari {

/// The stream table of a container: which streams there are and where they lie in its data file.
///
/// The data file is divided into regions without gaps, one for each entry in the order of the table.
/// An entry without a stream keeps its region for later use. It is not used at once, because after a
/// failure the table may be what it was before, and then the stream must still be there.
class CMultiFileFileHeader {
public:
    /// The id of an entry without a stream.
    static constexpr uint32_t FreeId = 0xFFFFFFFF;

    struct CEntry {
        uint32_t id = FreeId;
        int64_t offset = 0;
        int64_t allocated = 0;
        /// Without a stream, how far the region may still hold what was left there.
        int64_t used = 0;
        /// Whether the region of an entry without a stream may be used.
        bool isReusable = false;

        int64_t End() const noexcept { return offset + allocated; }
    };

    /// The index of the stream's entry, or -1.
    int Find(uint32_t id) const;
    /// The streams' ids, each with the index of its entry.
    const std::unordered_map<uint32_t, int>& GetStreams() const noexcept { return ids; }
    /// Those that end behind the length of a data file.
    VObj::CArray<uint32_t> FindStreamsBeyond(int64_t length) const;
    const CEntry& GetEntry(int index) const { return entries.at(static_cast<std::size_t>(index)); }

    /// An entry whose region may be used and has at least that size, joined from neighbours when need
    /// be; -1 when there is none. It stays free until it is given to a stream.
    int TakeFreeRegion(int64_t size);
    /// A new free entry with its region at the end of the data file.
    int AppendEntry(int64_t allocated);
    /// Gives the region of a free entry to a stream, which leaves the one it had.
    void AssignId(int index, uint32_t id, int64_t used);
    /// Gives a stream another id, in the place of the one that had it. An unknown id is an internal error.
    void RenameStream(uint32_t from, uint32_t to);
    /// Removes a stream; an unknown id is an internal error.
    void FreeEntry(uint32_t id);

    /// Whether there is something to save.
    bool IsChanged() const noexcept { return record.IsChanged() || slots.IsChanged(); }
    /// Writes what changed, or reads what somebody else wrote. After a failure the table must be reset.
    void Serialize(VObj::CArchive& archive);
    /// Takes from a damaged table, at the archive's position, all entries that can be right, as changes of a new one;
    /// the rest has left free space. False when there is no stream among them.
    bool Recover(VObj::CArchive& archive, int64_t dataLength);
    /// Lets all regions without a stream be used: the table is on the disk, and no other can return.
    void ReuseRegions();
    /// Where streams were that nobody has overwritten since they were left: their offsets and lengths. The table takes
    /// them for overwritten from here on, which is a change to save.
    VObj::CArray<std::pair<int64_t, int64_t>> TakeLeftStreams();
    /// How much space waits for that, at most.
    int64_t GetSizeLeft() const noexcept { return sizeLeft; }
    /// Forgets everything; the next reading starts anew.
    void Reset();

private:
    using CLoadedEntries = VObj::CArray<std::pair<int, CEntry>>;
    using CRuns = std::map<int, int>;

    CFastSerializeHelper record;
    CChangeTree slots{2, 32, 8};
    VObj::CArray<CEntry> entries;
    std::unordered_map<uint32_t, int> ids;
    int64_t sizeLeft = 0;

    // Reusable neighbours make one piece of space. Such a run is known by its first entry, with the one
    // behind its last, and by its length.
    CRuns freeRuns;
    std::set<std::pair<int64_t, int>> freeLengths;

    CEntry& Entry(int index) noexcept { return entries[static_cast<std::size_t>(index)]; }
    void TakeOver(const CLoadedEntries& loaded, const VObj::CArchive& archive);
    bool IsInPlace(int index) const noexcept;

    void AddReusable(int index);
    void RemoveReusable(int index);
    void AddRun(int first, int end);
    CRuns::iterator RemoveRun(CRuns::iterator run);
    int64_t RunLength(int first, int end) const;
};

}  // namespace Kavari
