#include "Document/Batch/BatchLock.h"
#include "Document/Batch/BatchParts.h"
#include "Document/Batch/BatchSynchronizer.h"
#include "Document/Batch/DocumentFolder.h"
#include "Document/Batch/IncomingDocument.h"
#include "Document/OldVersions/OldAuxData.h"
#include "Document/Storage/BatchPageFileDataStorage.h"
#include "Foundation/Messages.h"
#include "Library/KavariOptions.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>

#include <unistd.h>

#include <filesystem>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::Verify;

namespace {

/// The process must not be left in a folder that goes.
void LeaveFolder(const VObj::CUnicodeString& folder) {
    const std::filesystem::path path = VObj::ToUtf8(FileSystem::ResolveLinks(folder));
    std::error_code error;  // of no interest: the folder can go all the same
    const std::filesystem::path current = std::filesystem::current_path(error);
    if (std::ranges::mismatch(path, current).in1 == path.end()) {
        std::filesystem::current_path(path.parent_path(), error);
    }
}

bool HasOldContent(const VObj::CUnicodeString& folder) {
    return FileSystem::AccessFile(CBatchHeaderFile::PathIn(folder)) ||
           FileSystem::AccessFile(CBatchHeaderFile::CopyPathIn(folder)) || !DocumentFolder::ListContent(folder).empty();
}

}  // namespace

void CBatch::Create(VObj::CUnicodeStringView folder) {
    Create(FileSystem::CanonicalizePath(folder), EOldDocument::Replaced);
}

void CBatch::Create(const VObj::CUnicodeString& path, EOldDocument oldDocument) {
    Verify(state == EState::Constructed, u"The document is open already.");
    const VObj::CUnicodeString workingFolder = ChooseWorkingFolder(path);
    DocumentFolder::CheckEntries(workingFolder);
    // A new folder goes again, and so does one whose document was deleted while this session waited for it.
    const bool staysEmpty = FileSystem::AccessDir(workingFolder) && DocumentFolder::IsEmpty(workingFolder);
    VObj::CRollback removing([&] {
        if (!staysEmpty) {
            DocumentFolder::RemoveIfEmpty(workingFolder);
        }
    });
    VObj::CRollback resetting([this] { Reset(); });
    DocumentFolder::MakeAndEnter(workingFolder, [&] {
        Reset();  // after an attempt that failed
        Start(path, workingFolder);
    });
    const auto checkOldDocument = [&] {
        if (oldDocument == EOldDocument::Refused && !DocumentFolder::IsEmpty(path)) {
            throw VObj::CFileException(VObj::EFileCause::Generic, VObj::OsError::FileExists, path);
        }
    };
    if (!parts->header) {
        checkOldDocument();  // it may go there later
    } else {
        const CBatchFolderGuard guard(parts->folderLock);
        parts->folderLock.CheckNotConcurrentlyAccessed();
        SettleFolder();
        checkOldDocument();
        HasOldContent(path) ? ReplaceOldDocument() : StoreNewHeader();
    }
    LoadUserData();  // there is none yet, but what others store from now on must not be taken back by `Close`
    state = EState::Ready;
    resetting.Commit();
    removing.Commit();
}

void CBatch::StoreNewHeader() {
    VObj::CRollback removing([this] {
        parts->header.reset();
        VObj::CLoggedFile::Remove(CBatchHeaderFile::PathIn(place.workingFolder));
    });
    parts->header->TakeNew();
    WriteHeader();
    parts->header->GiveBack();
    removing.Commit();
}

/// Puts an empty document in the old one's place. When this returns, no crash brings that one back.
void CBatch::ReplaceOldDocument() {
    CIncomingDocument incoming(place.folder);
    VObj::CRollback closing([this] {
        parts->header.reset();
        place.workingFolder = place.folder;
    });
    StoreHeaderIn(incoming.GetFolder());
    incoming.MoveIn();
    place.workingFolder = place.folder;
    parts->MakeHeader(place);
    FileSystem::RemoveIgnoreErrors(VObj::CLoggedFile::DamagedLogPath(CBatchHeaderFile::PathIn(place.folder)));
    closing.Commit();
    incoming.Stay();
}

/// Brings to an end what killed processes have begun in the folder. Called by whoever has just got hold of it: only now
/// it can be said what is there.
void CBatch::SettleFolder() {
    DocumentFolder::FinishDeletion(place.folder);
    CIncomingDocument::PutBack(place.folder);
}

void CBatch::Open(VObj::CUnicodeStringView folder) {
    Verify(state == EState::Constructed, u"The document is open already.");
    Verify(!FileSystem::IsVirtualObject(folder) || place.settings.flags.Has(TDocumentSettingsFlag::SingleUser));
    const VObj::CUnicodeString path = FileSystem::CanonicalizePath(folder);
    DocumentFolder::CheckEntries(path);
    if (ConvertOldDocument(path)) {
        return;
    }
    if (!FileSystem::AccessFile(CBatchHeaderFile::DeletedPathIn(path)) && !CIncomingDocument::IsIn(path)) {
        CheckDocumentIsIn(path);
    }
    // It may be deleted while this session waits for it.
    VObj::CRollback leaving([&] { DocumentFolder::RemoveIfEmpty(path); });
    VObj::CRollback resetting([this] { Reset(); });
    try {
        Start(path, path);
        OpenContent();
    } catch (const VObj::CFileException& exception) {
        const bool isDenied = exception.Cause() == VObj::EFileCause::AccessDenied;
        if (isDenied && access(VObj::SystemCalls::NativePath(path).c_str(), W_OK) != 0) {
            VObj::GenerateCheck(ERR_KV_BATCH_CANNOT_BE_WRITTEN, path);
        }
        throw;
    }
    state = EState::Ready;
    resetting.Commit();
    leaving.Commit();
    ConvertOldAuxData(*this);
}

void CBatch::CheckDocumentIsIn(VObj::CUnicodeStringView folder) {
    const VObj::CUnicodeString headerPath = CBatchHeaderFile::PathIn(folder);
    if (!FileSystem::AccessFile(headerPath) && !HasTracesOfDocument(folder)) {
        throw VObj::CFileException(VObj::EFileCause::FileNotFound, VObj::OsError::FileNotFound, headerPath);
    }
}

void CBatch::OpenContent() {
    const CBatchFolderGuard guard(parts->folderLock);
    SettleFolder();
    CheckDocumentIsIn(place.folder);
    const auto options = GetKavariOptions();
    if (options->GetAttributes().Has(TKavariOptions::SingleUserBatches) &&
        !parts->folderLock.IsNotConcurrentlyAccessed()) {
        VObj::GenerateCheck(ERR_KV_STD_BATCH_USED_BY_ANOTHER_PL_COPY, place.folder, options->GetProgramName());
    }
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
    RemoveStaleLocks();
    LoadUserData();
    if (!isRepaired) {
        RemoveUnusedSourceImages();
        VObj::WarnAndContinue([this] { SettleUnnamedData(); });
    }
    if (parts->isOfOldVersion) {
        lock.Unlock();
    }
    // What else has changed was tidied up, or is found again next time: a disk without room for it is a warning.
}

void CBatch::Close() {
    Verify(state == EState::Ready, u"The document isn't open.");
    if (!parts->IsOfThisProcess()) {
        Reset();
        return;
    }
    Verify(!parts->pages->HasHeldLocks(), u"Pages are still locked here, by the host or an operation at work.");
    Verify(lockCount == 0);
    if (parts->header) {
        CloseContent();
    }
    Reset();
}

/// Stores what this session and its pages still owe, and brings all files to rest.
void CBatch::CloseContent() {
    if (headerState == EHeaderState::Damaged) {
        SaveUserData();
        return;
    }
    CBatchLock lock(*this);
    SaveUserData();
    parts->pages->StoreOwedPages();
    lock.Unlock();
    {
        const CBatchLock tidying(*this);  // a disk without room for it is a warning
        RemoveUnusedSourceImages();       // they may still show what was painted over on their pages
    }
    try {
        BringToRest();
    } catch (const VObj::CFileException& exception) {
        if (exception.Cause() != VObj::EFileCause::DiskFull) {
            throw;
        }
        VObj::Warning(exception);  // all is stored, and whoever closes the document next tries again
    }
}

void CBatch::BringToRest() {
    parts->sourceImages.BringToRest();
    parts->pages->CloseJointStorage();
    if (parts->header) {
        parts->header->Close();
        parts->pages->CloseJointStorage();  // once more: now the data of deleted pages have gone
        parts->pages->GetJointStorage()->CleanUp();
    }
}

void CBatch::Delete() {
    const VObj::CRollback leaving([this, folder = place.workingFolder] {
        if (!IsOpen()) {
            DocumentFolder::RemoveIfEmpty(folder);
        }
    });
    DeleteContent();
}

/// All but the folder itself.
void CBatch::DeleteContent() {
    Verify(state == EState::Ready && lockCount == 0 && !parts->pages->HasHeldLocks());
    Verify(!parts->processor->HasRunningOperations());
    parts->CheckProcess(place);
    const VObj::CUnicodeString folder = place.workingFolder;
    std::exception_ptr failure;
    if (parts->header) {
        const CBatchFolderGuard guard(parts->folderLock);
        parts->folderLock.CheckNotConcurrentlyAccessed();
        DocumentFolder::MarkDeleted(folder);
        LeaveFolder(folder);
        try {
            DocumentFolder::Empty(folder);
        } catch (...) {
            failure = std::current_exception();  // the document is gone all the same
        }
        VObj::WarnAndContinue([this] { BringToRest(); });  // before others may have files of the same names
        parts->header.reset();
    } else {
        LeaveFolder(folder);
    }
    Reset();
    if (failure) {
        std::rethrow_exception(failure);
    }
}

/// Has the files go that no page needs any more.
void CBatch::RemoveUnusedSourceImages() {
    if (HasLostChanges()) {
        return;
    }
    const auto copies = ChangeSourceImages().RemoveUnreferenced(parts->pages->GetUsedSourceImages());
    if (!copies.empty()) {
        parts->sourcePdfs.openFile->Close();  // it may be one of them
    }
    for (const VObj::CUnicodeString& path : copies) {
        CleanUpLater([path] { FileSystem::Remove(path); });
    }
}

}  // namespace Kavari
