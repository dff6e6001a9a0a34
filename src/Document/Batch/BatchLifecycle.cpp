#include "Document/Batch/BatchLock.h"
#include "Document/Batch/BatchParts.h"
#include "Document/Page/BatchPageFileDataStorage.h"
#include "Tools/KavariOptions.h"

#include <VObj/Files/FileSystem.h>

#include <filesystem>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::Verify;

namespace {

/// The process must not be left in a folder that goes.
void LeaveFolder(const VObj::CUnicodeString& folder) {
    const std::filesystem::path path = VObj::ToUtf8(folder);
    std::error_code error;  // of no interest: the folder can go all the same
    const std::filesystem::path current = std::filesystem::current_path(error);
    if (std::ranges::mismatch(path, current).in1 == path.end()) {
        std::filesystem::current_path(path.parent_path(), error);
    }
}

/// Answers the files that belong to them.
VObj::CArray<VObj::CUnicodeString> ForgetUnusedSourceImages(CBatch& document) {
    CBatchSourceImagesCollection::CIds used;
    for (const auto& page : document.Pages().GetPages()) {
        used.insert(page->GetAttributes().sourceImage.id);
        used.insert(page->GetPersistedAttributes().sourceImage.id);
    }
    return document.ChangeSourceImages().RemoveUnreferenced(used);
}

}  // namespace

void CBatch::Create(VObj::CUnicodeStringView folder) {
    Verify(state == EState::Constructed);
    const VObj::CUnicodeString path = FileSystem::CanonicalizePath(folder);
    const VObj::CUnicodeString workingFolder = ChooseWorkingFolder(path);
    const bool isFolderNew = !FileSystem::AccessDir(workingFolder);
    VObj::CRollback removing([&] {
        if (isFolderNew) {
            FileSystem::DelTree(workingFolder);
        }
    });
    VObj::CRollback resetting([this] { Reset(); });
    FileSystem::MakeDir(workingFolder);
    Start(path, workingFolder);
    if (parts->header) {
        const CBatchFolderGuard guard(parts->folderLock);
        parts->folderLock.CheckNotConcurrentlyAccessed();
        StoreNewHeader();
        RemoveOldContent();
    }
    state = EState::Ready;
    resetting.Commit();
    removing.Commit();
}

/// Replaces the header by that of an empty document. When this returns, no crash brings an old one back.
void CBatch::StoreNewHeader() {
    const VObj::CUnicodeString path = CBatchHeaderFile::PathIn(place.workingFolder);
    const bool isNew = !FileSystem::AccessFile(path);
    VObj::CRollback removing([&] {
        parts->header.reset();
        if (isNew) {
            VObj::CLoggedFile::Remove(path);
        }
    });
    parts->header->TakeNew();
    WriteHeader();
    if (isNew && !HasTracesOfDocument(place.workingFolder)) {
        parts->header->GiveBack();
    } else {
        parts->header->Close();
    }
    removing.Commit();
}

/// Removes a document that is in the folder. Other files are the user's.
void CBatch::RemoveOldDocument() {
    const VObj::CUnicodeString path = CBatchHeaderFile::PathIn(place.workingFolder);
    if (FileSystem::AccessFile(path)) {
        VObj::CLoggedFile::Remove(path);
    }
    FileSystem::RemoveIgnoreErrors(CBatchHeaderFile::CopyPathIn(place.workingFolder));
    RemoveOldContent();
}

/// Removes what such a document has beside its header.
void CBatch::RemoveOldContent() {
    parts->pages->RemoveForeignData();
    FileSystem::DelTree(CEntireDocumentData::GetFolder(place.workingFolder));
    for (const auto& [name, isFolder] : FileSystem::List(place.workingFolder)) {
        const bool isSource = name.ends_with(u".source") && VObj::CGuid::Parse(FileSystem::GetName(name));
        constexpr VObj::CUnicodeStringView others[] = {u"user.bin", u"options.bin", u"options.xml", u"options.json"};
        if (!isFolder && (isSource || std::ranges::find(others, name) != std::end(others))) {
            FileSystem::Remove(FileSystem::MergePath(place.workingFolder, name));
        }
    }
}

void CBatch::Open(VObj::CUnicodeStringView folder) {
    Verify(state == EState::Constructed);
    Verify(!FileSystem::IsVirtualObject(folder) || place.settings.flags.Has(TDocumentSettingsFlag::SingleUser));
    const VObj::CUnicodeString path = FileSystem::CanonicalizePath(folder);
    if (ConvertOldDocument(path)) {
        return;
    }
    const VObj::CUnicodeString headerPath = CBatchHeaderFile::PathIn(path);
    if (!FileSystem::AccessFile(headerPath) && !HasTracesOfDocument(path)) {
        throw VObj::CFileException(VObj::EFileCause::FileNotFound, VObj::OsError::FileNotFound, headerPath);
    }
    VObj::CRollback resetting([this] { Reset(); });
    Start(path, path);
    OpenContent();
    state = EState::Ready;
    resetting.Commit();
}

void CBatch::OpenContent() {
    const CBatchFolderGuard guard(parts->folderLock);
    const auto options = GetKavariOptions();
    if (options->GetAttributes().Has(TKavariOptions::SingleUserBatches) &&
        !parts->folderLock.IsNotConcurrentlyAccessed()) {
        VObj::GenerateCheck(ERR_KV_STD_BATCH_USED_BY_ANOTHER_PL_COPY, place.folder, options->GetProgramName());
    }
    const TFlushingPolicy policy = flushingPolicy;
    CBatchLock lock;
    bool isRepaired = false;
    try {
        lock.Lock(*this);
    } catch (const VObj::CException& exception) {
        if (!IsDamage(exception) && FileSystem::AccessFile(CBatchHeaderFile::PathIn(place.workingFolder))) {
            throw;
        }
        VObj::Warning(exception);
        RepairHeader();
        isRepaired = true;
        lock.Lock(*this);
    }
    flushingPolicy = policy;
    ChangeLocks().RemoveStaleLocks();
    LoadUserData();
    if (parts->pages->IsUnused()) {
        parts->pages->RemoveForeignData();  // in case `Create` was cut short
    }
    if (isRepaired) {
        // The header may lack pages now whose scans are all that is left of them. So those stay, for good.
        ForgetUnusedSourceImages(*this);
    } else {
        RemoveUnusedSourceImages();
    }
    lock.Unlock();
}

void CBatch::Close() {
    Verify(state == EState::Ready && lockCount == 0 && !parts->pages->HasHeldLocks());
    if (parts->header) {
        SaveUserData();
        CloseContent();
    }
    Reset();
}

/// Stores what pages still owe, and brings all files to rest.
void CBatch::CloseContent() {
    if (headerState == EHeaderState::Damaged) {
        return;
    }
    CBatchLock lock(*this);
    parts->pages->StoreOwedPages();
    lock.Unlock();
    BringToRest();
}

void CBatch::BringToRest() {
    parts->pages->CloseJointStorage();
    if (parts->header) {
        parts->header->Close();
    }
}

void CBatch::Delete() {
    Verify(state == EState::Ready && lockCount == 0 && !parts->pages->HasHeldLocks());
    const VObj::CUnicodeString folder = place.workingFolder;
    {
        const CBatchFolderGuard guard(parts->folderLock);
        parts->folderLock.CheckNotConcurrentlyAccessed();
    }
    LeaveFolder(folder);
    Reset();
    // Whoever has opened the document meanwhile keeps it.
    FileSystem::DelTree(folder);
}

/// Has the files go that no page needs any more.
void CBatch::RemoveUnusedSourceImages() {
    for (const VObj::CUnicodeString& path : ForgetUnusedSourceImages(*this)) {
        CleanUpLater([path] { FileSystem::Remove(path); });
    }
}

}  // namespace Kavari
