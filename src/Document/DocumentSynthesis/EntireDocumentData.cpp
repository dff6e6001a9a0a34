#include "Document/DocumentSynthesis/EntireDocumentData.h"

#include "Document/Batch/BatchLock.h"
#include "Document/Storage/FolderCopy.h"
#include "Foundation/Messages.h"
#include "Foundation/Tools/BusyFiles.h"

#include <VObj/Files/FileSystem.h>

namespace Kavari {

using VObj::Verify;

VObj::CPtr<IDocumentSynthesisData> CEntireDocumentData::GetSynthesisData() {
    return synthesisData;
}

VObj::CPtr<ITextDocumentData> CEntireDocumentData::GetTextDocumentData() {
    return textDocumentData;
}

void CEntireDocumentData::Lock(bool forWriting, CEntireDocumentDataParts parts) {
    const bool wasForWriting = IsLockedForWriting();
    if (lockCount == 0) {
        const CBatchLockKey key = CBatchLockKey::EntireDocumentData();
        CBatchLock lock(document);
        GiveBackOwedLock();
        CBatchLocks& locks = document.ChangeLocks();
        if (locks.IsLocked(key)) {
            document.RemoveStaleLocks();
        }
        if (locks.IsLocked(key)) {
            VObj::GenerateCheck(ERR_KV_DOCUMENT_GLOBAL_DATA_STORAGE_IS_LOCKED);
        }
        locks.AddLock(key);
        VObj::CRollback unlocking([&] { locks.RemoveLock(key); });
        lock.Unlock();
        unlocking.Commit();
        isWriting = false;
        isSynthesisDataLoaded = false;
        textDocumentData->Forget();
    }
    ++lockCount;
    isWriting |= forWriting;
    VObj::CRollback returning([&] { UnlockLevel(); });
    if (!isSynthesisDataLoaded && (forWriting || parts.Has(TEntireDocumentDataPart::SynthesisData))) {
        synthesisData->LoadOnLock();
        isSynthesisDataLoaded = true;
    }
    returning.Commit();
    if (isWriting && !wasForWriting) {
        synthesisData->OnWriteLockTaken();
    }
}

bool CEntireDocumentData::TryLockForWrite(CEntireDocumentDataParts parts) {
    try {
        Lock(true, parts);
        return true;
    } catch (const VObj::CCheckException& exception) {
        if (!exception.Is(ERR_KV_DOCUMENT_GLOBAL_DATA_STORAGE_IS_LOCKED)) {
            throw;
        }
        return false;
    }
}

void CEntireDocumentData::Unlock() {
    Verify(lockCount > 0);
    if (lockCount == 1 && isWriting) {
        VObj::WarnAndContinue([this] { synthesisData->SaveOnUnlock(); });
        VObj::WarnAndContinue([this] { textDocumentData->Flush(); });
    }
    if (lockCount == 1) {
        VObj::WarnAndContinue([this] { synthesisData->CloseCache(); });
    }
    UnlockLevel();
}

void CEntireDocumentData::UnlockLevel() {
    if (--lockCount == 0) {
        isLockOwed = true;
        VObj::WarnAndContinue([this] {
            CBatchLock lock(document);
            GiveBackOwedLock();
            lock.Unlock();
        });
    }
}

void CEntireDocumentData::GiveBackOwedLock() {
    if (std::exchange(isLockOwed, false)) {
        document.ChangeLocks().RemoveLock(CBatchLockKey::EntireDocumentData());
    }
}

VObj::CUnicodeString CEntireDocumentData::GetFolder(VObj::CUnicodeStringView workingFolder) {
    return VObj::FileSystem::MergePath(workingFolder, u"docdata");
}

VObj::CUnicodeString CEntireDocumentData::GetFolder() const {
    return GetFolder(document.GetFolder());
}

void CEntireDocumentData::CopyFrom(const CEntireDocumentData& source) {
    Verify(IsLockedForWriting() && source.IsLocked());
    source.synthesisData->CloseCache();
    const VObj::CUnicodeString from = source.GetFolder();
    const VObj::CUnicodeString to = GetFolder();
    VObj::FileSystem::DelTree(to);
    if (VObj::FileSystem::AccessDir(from)) {
        CopyFolder(from, to);
    }
    synthesisData->CopyFrom(*source.synthesisData);
    textDocumentData->Forget();
}

CEntireDocumentDataLock::~CEntireDocumentDataLock() {
    if (isLocked) {
        VObj::WarnAndContinue([this] { Unlock(); });
    }
}

bool CEntireDocumentDataLock::TryLock(CEntireDocumentDataParts parts) {
    Verify(!isLocked);
    isLocked = data->TryLockForWrite(parts);
    return isLocked;
}

bool CEntireDocumentDataLock::WaitAndLock(CEntireDocumentDataParts parts, const std::function<bool()>& goesOn) {
    VeskTools::CWaitTimeSource pauses(30000, 10, 200);
    while (!TryLock(parts)) {
        if (pauses.IsTimedOut()) {
            VObj::GenerateCheck(ERR_KV_DOCUMENT_GLOBAL_DATA_STORAGE_IS_LOCKED);
        }
        if (!goesOn()) {
            return false;
        }
        pauses.Wait();
    }
    return true;
}

void CEntireDocumentDataLock::Unlock() {
    Verify(isLocked);
    isLocked = false;
    data->Unlock();
}

}  // namespace Kavari
