#include "Document/Batch/BatchFolderExclusiveLock.h"

#include "Document/Batch/WaitForOthers.h"
#include "Foundation/Messages.h"
#include "Library/KavariOptions.h"

#include <VObj/Files/FileSystem.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::Verify;

void CBatchFolderExclusiveLock::Enter() {
    constexpr int32_t timeout = 20'000;
    if (count == 0 && !WaitForOthers(place.settings, timeout, MSG_KV_BATCH_FOLDER_BUSY_QUESTION, place.folder,
                                     [this] { return TryTake(); })) {
        VObj::GenerateCheck(ERR_KV_BATCH_FOLDER_BUSY, place.folder, GetKavariOptions()->GetProgramName());
    }
    ++count;
}

bool CBatchFolderExclusiveLock::TryEnter() {
    if (count == 0 && !TryTake()) {
        return false;
    }
    ++count;
    return true;
}

void CBatchFolderExclusiveLock::Leave() {
    Verify(count > 0);
    if (--count == 0) {
        file.Release();
    }
}

bool CBatchFolderExclusiveLock::IsNotConcurrentlyAccessed() const {
    Verify(count > 0);
    return !hasOtherSessions;
}

void CBatchFolderExclusiveLock::CheckNotConcurrentlyAccessed() const {
    if (!IsNotConcurrentlyAccessed()) {
        VObj::GenerateCheck(ERR_KV_BATCH_FOLDER_CONCURENTLY_ACCESSED, place.folder);
    }
}

bool CBatchFolderExclusiveLock::TryTake() {
    hasOtherSessions = hasKilledSessions = false;
    if (!place.IsShared()) {
        return true;
    }
    if (!file.Create(FileSystem::MergePath(place.folder, u"PLFolder.loc"))) {
        return false;
    }
    VObj::CRollback releasing([this] { file.Release(); });
    FindOtherSessions();
    releasing.Commit();
    return true;
}

/// Also removes the lock files of those that have ended.
void CBatchFolderExclusiveLock::FindOtherSessions() {
    for (const auto& [name, isFolder] : FileSystem::List(place.folder, u"*.loc")) {
        const VObj::CUnicodeString session = FileSystem::GetName(name);
        if (!isFolder && IsSessionId(session) && session != locks.GetSessionId()) {
            const bool hasEnded = CLockFile::RemoveIfFree(FileSystem::MergePath(place.folder, name));
            (hasEnded ? hasKilledSessions : hasOtherSessions) = true;
        }
    }
}

}  // namespace Kavari
