#pragma once

#include "Document/Batch/Batch.h"

namespace Kavari {

/// One level of a document's lock, for a scope:
///
///     CBatchLock lock(document);
///     document.ChangeLocks().AddLock(page);
///     VObj::CRollback unlocking([&] { document.ChangeLocks().RemoveLock(page); });
///     lock.Unlock();
///     unlocking.Commit();
class CBatchLock {
public:
    /// Holds nothing yet.
    CBatchLock() = default;
    explicit CBatchLock(CBatch& lockedDocument) { Lock(lockedDocument); }
    CBatchLock(const CBatchLock&) = delete;
    CBatchLock& operator=(const CBatchLock&) = delete;
    /// A failure to store what was changed is a warning. Whoever has to know calls `Unlock`.
    ~CBatchLock() {
        if (IsHeld()) {
            VObj::WarnAndContinue([this] { document->Store(); });
            VObj::WarnAndContinue([this] { document->Unlock(); });
        }
    }

    void Lock(CBatch& lockedDocument) {
        VObj::Verify(!IsHeld());
        lockedDocument.Lock();
        document = VObj::CPtr<CBatch>(&lockedDocument);
    }
    /// Raises when what was changed cannot be stored. The lock is still held then, so that the change can be taken
    /// back.
    void Unlock() {
        document->Store();
        std::exchange(document, nullptr)->Unlock();
    }
    bool IsHeld() const noexcept { return static_cast<bool>(document); }

private:
    VObj::CPtr<CBatch> document;
};

/// Keeps other sessions out of a document's folder for a scope.
class CBatchFolderExclusiveOperation {
public:
    /// Holds nothing yet.
    explicit CBatchFolderExclusiveOperation(CBatch& usedDocument) noexcept : document(usedDocument) {}
    CBatchFolderExclusiveOperation(const CBatchFolderExclusiveOperation&) = delete;
    CBatchFolderExclusiveOperation& operator=(const CBatchFolderExclusiveOperation&) = delete;
    ~CBatchFolderExclusiveOperation() {
        if (isAcquired) {
            VObj::WarnAndContinue([this] { document.ReleaseFolderExclusive(); });
        }
    }

    void Acquire() {
        VObj::Verify(!isAcquired);
        document.AcquireFolderExclusive();
        isAcquired = true;
    }
    /// One attempt.
    bool TryAcquire() {
        VObj::Verify(!isAcquired);
        isAcquired = document.TryAcquireFolderExclusive();
        return isAcquired;
    }

private:
    CBatch& document;
    bool isAcquired = false;
};

}  // namespace Kavari
