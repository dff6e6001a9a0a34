#pragma once

#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageArrays.h"

#include <exception>
#include <functional>

namespace Kavari {

class CBatch;

/// Takes and gives back the locks of a document's pages. A page counts its locks; with the first and the last of them
/// goes a record in the document's table, and only these two need the document's lock.
///
/// A lock that could not be given back, because the page could not be saved or the document was busy, stays owed. The
/// page is held until then, and every later call tries again.
class CPageLocker {
public:
    explicit CPageLocker(CBatch& lockedDocument) noexcept : document(lockedDocument) {}
    CPageLocker(const CPageLocker&) = delete;
    CPageLocker& operator=(const CPageLocker&) = delete;

    /// Raises for pages that cannot be locked, and nothing has changed then. When a page of the second list cannot be
    /// given back, this raises too: none of the first list is locked then, and those of the second are given back or
    /// owed.
    /// The first list is a copy: the collection's own changes while the document is being locked.
    void LockAndUnlock(CBatchPagesArray toLock, const CBatchPagesArray& toUnlock);
    /// Tries to give back what is owed, and raises when that fails again.
    void ReleaseOwed() { LockAndUnlock(CBatchPagesArray(), std::exchange(owed, {})); }
    /// Raises ERR_KV_SOME_PAGES_ARE_LOCKED. Locks of dead sessions don't count.
    void CheckNotLockedByOthers(const CBatchPagesArray& pages);

    // What the document says of the locks that were given back since its header was last stored.

    void OnStored() { released.clear(); }
    /// Holds the pages again, whose records would be lost otherwise.
    void OnStoreFailed();

    /// Whether the page is held for more than what is owed.
    bool IsHeldOnPurpose(const CBatchPage& page) const;
    /// Lets go of a page that is held for nothing else. It leaves the document.
    void ForgetOwed(CBatchPage& page);
    /// Somebody else has the lock of a page that is held here, since ours was never stored.
    void OnLockLost(CBatchPage& page);

private:
    struct CRelease {
        VObj::CPtr<CBatchPage> page;
        int32_t count = 0;
        /// By this call, not by an earlier one.
        bool isAskedFor = false;
        /// Whether none of the page's locks is left.
        bool isLast = false;
    };
    using CReleases = VObj::CArray<CRelease>;

    CBatch& document;
    bool isWorking = false;
    /// One entry for each lock.
    CBatchPagesArray owed;
    /// Pages that are not held any more, of which the header has yet to tell.
    CBatchPagesArray released;
    /// Pages that are not held any more, though somebody has yet to give their locks back.
    CBatchPagesArray lost;

    CReleases CollectReleases(const CBatchPagesArray& toUnlock, const CBatchPagesArray& toLock);
    std::exception_ptr TryEach(CReleases& releases, const std::function<void(const CRelease&)>& step);
    void CheckCanBeLocked(const CBatchPagesArray& pages);
    void Owe(const CRelease& release);
    void AddLock(CBatchPage& page);
    void TakeBackLock(CBatchPage& page);
    void ReleaseLocks(CBatchPage& page, int32_t count);
};

}  // namespace Kavari
