#pragma once

#include "Document/Records/BatchEvent.h"

#include <Kavari/PageIds.h>

#include <map>
#include <set>
#include <unordered_map>

namespace Kavari {

/// Who holds which page. A part of the table of locks (BatchLocks.h) that may be long: in memory and in the file the
/// records keep their places, new ones come last, and only what has changed is written.
class CPageLockTable {
public:
    struct CLock {
        CPageId page;
        CBatchEvent holder;
        /// In the file, with the page's id; 0 before it was written.
        int64_t size = 0;
    };

    /// As they stand in the file.
    const VObj::CArray<CLock>& GetLocks() const noexcept { return locks; }
    /// Null when nobody holds the page.
    const CBatchEvent* Find(CPageId page) const;
    /// Nobody must hold the page.
    void Add(CPageId page, const CBatchEvent& holder);
    /// Somebody must.
    void Remove(CPageId page);
    void Clear();

    /// Unless the whole table is asked for, the archive must hold it as it was last written or read.
    void Store(VObj::CArchive& archive, bool isWhole);

    using CHolders = std::map<CPageId, CBatchEvent>;
    /// Pages that have another holder than before, or one of the two has none.
    struct CDifference {
        CHolders before;
        CHolders after;
    };
    /// `lastUser` is that of the record before, and likely to be that of the next.
    CDifference Load(VObj::CArchive& archive, std::shared_ptr<const CBatchUser>& lastUser);

private:
    VObj::CArray<CLock> locks;
    /// Where the lock of each page is.
    std::unordered_map<uint32_t, std::size_t> places;
    /// What the file does not have yet: locks at these places, and all that have moved up or are new.
    std::set<std::size_t> changedPlaces;
    std::size_t firstMoved = 0;

    void FindPlaces(const VObj::CArchive& archive, const VObj::CArray<CLock>& newLocks);
};

/// Who holds something, in the table's stored form (BatchLocks.cpp).
void StoreHolder(VObj::CArchive& archive, const CBatchEvent& holder);
CBatchEvent LoadHolder(VObj::CArchive& archive, std::shared_ptr<const CBatchUser>& lastUser);
/// Whether it is the same lock. Events alone do not tell sessions apart.
bool IsSameHolder(const CBatchEvent& a, const CBatchEvent& b);

}  // namespace Kavari
