/// Where a document is kept. In memory it is a private folder on a memory file system, without a header and without
/// lock files. When it has to go to disk, everything is copied there first (IncomingDocument.h); until that is done,
/// nothing has changed.

#include "Document/Batch/BatchLock.h"
#include "Document/Batch/BatchParts.h"
#include "Document/Batch/DocumentFolder.h"
#include "Document/Batch/IncomingDocument.h"
#include "Document/Storage/FolderCopy.h"
#include "Foundation/Tools/Hashes.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/FlushTogether.h>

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
    DocumentFolder::CheckEntries(place.folder);
    const bool isFolderNew = !FileSystem::AccessDir(place.folder);
    VObj::CRollback returning([&] {
        place.workingFolder = memoryFolder;
        parts->locks.UpdateSessionLockFile();
        parts->pages->ReopenStorages();
        if (isFolderNew) {
            DocumentFolder::RemoveIfEmpty(place.folder);
        }
    });
    place.workingFolder = place.folder;
    DocumentFolder::MakeAndEnter(place.folder, [this] { parts->locks.UpdateSessionLockFile(); });
    const CBatchFolderGuard guard(parts->folderLock);
    parts->folderLock.CheckNotConcurrentlyAccessed();
    SettleFolder();
    VObj::CRollback removing([&] {
        if (isFolderNew) {
            DocumentFolder::Empty(place.folder);
        }
    });
    CIncomingDocument incoming(place.folder);
    VObj::CRollback closing([this] { parts->header.reset(); });
    parts->pages->CloseJointStorage();
    VObj::CFlushTogether copies;
    for (const FileSystem::CEntry& entry : FileSystem::List(memoryFolder)) {
        // Scratch files, and what else a host may have put there, are no part of the document.
        const bool isContent = DocumentFolder::IsContent(entry);
        CopyEntry(memoryFolder, entry, isContent ? incoming.GetFolder() : place.folder);
    }
    StoreHeaderIn(incoming.GetFolder());
    copies.Flush();
    incoming.MoveIn();
    place.workingFolder = place.folder;
    parts->pages->ReopenStorages();
    parts->MakeHeader(place);
    if (!parts->header->TryTake()) {
        VObj::GenerateCheck(ERR_CANT_ACCEESS_BATCH_HEADER, place.folder);
    }
    parts->header->SetKnown();
    closing.Commit();
    incoming.Stay();
    removing.Commit();
    returning.Commit();
    parts->memoryFolder.Close();
    VObj::WarnAndContinue([&] { FileSystem::DelTree(memoryFolder); });
}

void CBatch::StoreHeaderIn(const VObj::CUnicodeString& folder) {
    place.workingFolder = folder;
    parts->MakeHeader(place);
    parts->header->TakeNew();
    ForgetHeader();
    WriteHeader();
    parts->header->Close();
}

}  // namespace Kavari
