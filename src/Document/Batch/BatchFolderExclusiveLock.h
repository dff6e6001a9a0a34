#pragma once

#include "Document/Batch/BatchLocks.h"
#include "Document/Batch/LockFile.h"

namespace Kavari {

/// Keeps everybody else out of a document's folder while it is created, opened, repaired, copied into or
/// deleted, by the file "PLFolder.loc". It counts. For a document that is not shared there is no file, and nobody
/// else to keep out.
///
/// Whoever takes it removes the lock files of sessions that have ended.
class CBatchFolderExclusiveLock {
public:
    CBatchFolderExclusiveLock(const CBatchPlace& documentPlace, const CBatchLocks& documentLocks)
        : place(documentPlace), locks(documentLocks) {}
    CBatchFolderExclusiveLock(const CBatchFolderExclusiveLock&) = delete;
    CBatchFolderExclusiveLock& operator=(const CBatchFolderExclusiveLock&) = delete;

    /// Waits up to 20 seconds for whoever has the folder, then asks the user, or the document's settings, whether
    /// to go on. Raises ERR_KV_BATCH_FOLDER_BUSY if not.
    void Enter();
    /// Makes one attempt and asks nobody.
    bool TryEnter();
    void Leave();
    bool IsHeld() const noexcept { return count > 0; }

    /// Whether no other session works in the folder, as far as could be seen when the lock was taken.
    bool IsNotConcurrentlyAccessed() const;
    /// Raises ERR_KV_BATCH_FOLDER_CONCURENTLY_ACCESSED otherwise.
    void CheckNotConcurrentlyAccessed() const;
    /// Whether sessions were found then that had ended without closing the document.
    bool HasFoundKilledSessions() const noexcept { return hasKilledSessions; }

private:
    const CBatchPlace& place;
    const CBatchLocks& locks;
    CLockFile file;
    int32_t count = 0;
    bool hasOtherSessions = false;
    bool hasKilledSessions = false;

    bool TryTake();
    void FindOtherSessions();
};

/// Holds the folder for a scope.
class CBatchFolderGuard {
public:
    explicit CBatchFolderGuard(CBatchFolderExclusiveLock& folderLock) : lock(folderLock) { lock.Enter(); }
    CBatchFolderGuard(const CBatchFolderGuard&) = delete;
    CBatchFolderGuard& operator=(const CBatchFolderGuard&) = delete;
    ~CBatchFolderGuard() {
        VObj::WarnAndContinue([this] { lock.Leave(); });
    }

private:
    CBatchFolderExclusiveLock& lock;
};

}  // namespace Kavari
