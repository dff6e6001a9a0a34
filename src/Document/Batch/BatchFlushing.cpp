/// Where a document is kept. In memory it is a private folder on a memory file system, without a header and without
/// lock files. When it has to go to disk, everything is copied there first; until that is done, nothing has changed.

#include "Document/Batch/BatchLock.h"
#include "Document/Batch/BatchParts.h"
#include "Document/Batch/FolderRights.h"
#include "Foundation/Tools/Hashes.h"

#include <VObj/Files/FileSystem.h>

#include <cstdio>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

constexpr int32_t MostPagesInMemory = 30;

/// The name is made from the document's path, so that nobody has two documents in memory for one folder.
VObj::CUnicodeString MemoryFolderFor(const VObj::CUnicodeString& folder) {
    VeskTools::CMD5Context hash;
    hash.Update(folder.data(), folder.size() * sizeof(char16_t));
    std::string name;
    for (const uint8_t byte : hash.GetHash()) {
        std::array<char, 3> digits{};
        std::snprintf(digits.data(), digits.size(), "%02X", byte);
        name += digits.data();
    }
    return FileSystem::MergePath(FileSystem::GetVirtualRootDir(), VObj::FromUtf8(name));
}

}  // namespace

/// Where a new document begins.
VObj::CUnicodeString CBatch::ChooseWorkingFolder(const VObj::CUnicodeString& path) const {
    if (flushingPolicy == TFlushingPolicy::OnDisk) {
        return path;
    }
    VObj::CUnicodeString folder = MemoryFolderFor(path);
    if (FileSystem::AccessDir(folder)) {
        if (!FileSystem::IsFree(folder)) {
            VObj::GenerateCheck(ERR_KV_BATCH_FOLDER_CONCURENTLY_ACCESSED, path);
        }
        FileSystem::DelTree(folder);  // what an earlier document could not delete
    }
    return folder;
}

void CBatch::SetFlushingPolicy(TFlushingPolicy policy) {
    const TFlushingPolicy previous = std::exchange(flushingPolicy, policy);
    if (IsOpen()) {
        VObj::CRollback restoring([&] { flushingPolicy = previous; });
        CBatchLock lock(*this);
        flushingPolicy = policy;  // again: reading the header replaces it
        FlushIfNeeded();
        lock.Unlock();
        restoring.Commit();
    }
}

void CBatch::FlushIfNeeded() {
    VObj::Verify(lockCount > 0);
    const bool mayStay = flushingPolicy == TFlushingPolicy::InMemory || (flushingPolicy == TFlushingPolicy::Automatic &&
                                                                         parts->pages->GetCount() <= MostPagesInMemory);
    if (!place.IsOnDisk() && !mayStay) {
        MoveToDisk();
    }
}

void CBatch::MoveToDisk() {
    const VObj::CUnicodeString memoryFolder = place.workingFolder;
    const bool isFolderNew = !FileSystem::AccessDir(place.folder);
    const auto goOnIn = [this](const VObj::CUnicodeString& folder) {
        place.workingFolder = folder;
        parts->locks.UpdateSessionLockFile();
        parts->pages->ReopenStorages();
    };
    VObj::CRollback returning([&] {
        goOnIn(memoryFolder);
        if (isFolderNew) {
            FileSystem::DelTree(place.folder);
        }
    });
    FileSystem::MakeDir(place.folder);
    goOnIn(place.folder);
    const CBatchFolderGuard guard(parts->folderLock);
    parts->folderLock.CheckNotConcurrentlyAccessed();
    VObj::CRollback removing([this] {
        parts->header.reset();
        RemoveOldDocument();
    });
    RemoveOldDocument();
    CopyFolder(memoryFolder, place.folder);
    parts->MakeHeader(place);
    parts->header->TakeNew();
    ForgetHeader();
    WriteHeader();
    removing.Commit();
    returning.Commit();
    parts->memoryFolder.Close();
    VObj::WarnAndContinue([&] { FileSystem::DelTree(memoryFolder); });
}

}  // namespace Kavari
