#include "Document/Batch/IncomingDocument.h"

#include "Document/Batch/BatchHeaderFile.h"
#include "Document/Batch/DocumentFolder.h"

#include <VObj/Files/SystemCalls.h>

#include <set>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::CUnicodeString;
using VObj::CUnicodeStringView;

namespace {

CUnicodeString GetComingFolder(CUnicodeStringView folder) {
    return FileSystem::MergePath(folder, u"header.coming");
}

CUnicodeString GetMovedFolder(CUnicodeStringView folder) {
    return FileSystem::MergePath(folder, u"header.moved");
}

void MoveEntry(const CUnicodeString& from, const CUnicodeString& to, bool isFolder) {
    if (FileSystem::GetEntryType(to) != FileSystem::EEntryType::None) {
        throw VObj::CFileException(VObj::EFileCause::AccessDenied, VObj::OsError::FileExists, to);
    }
    isFolder ? FileSystem::MoveTree(from, to) : FileSystem::Move(from, to);
}

/// Nothing is replaced. The header goes when all else is there, also after a crash.
void MoveDocument(const CUnicodeString& from, const CUnicodeString& to) {
    std::set<CUnicodeString> folders{u""};
    for (const auto& [name, isFolder] : DocumentFolder::ListContent(from)) {
        const CUnicodeString below = FileSystem::GetDrivePath(name);
        if (folders.insert(below).second) {
            FileSystem::MakeDir(FileSystem::MergePath(to, below), VObj::EBelongs::ToFolder);
        }
        MoveEntry(FileSystem::MergePath(from, name), FileSystem::MergePath(to, name), isFolder);
    }
    for (const CUnicodeString& name : folders) {
        VObj::SystemCalls::SyncFolderOf(FileSystem::MergePath(to, name) + u"/");
        const CUnicodeString emptied = FileSystem::MergePath(from, name);
        if (!name.empty() && FileSystem::List(emptied).empty()) {
            FileSystem::DelDir(emptied);
        }
    }
    const CUnicodeString header = CBatchHeaderFile::PathIn(from);
    for (const CUnicodeString& path : {CBatchHeaderFile::CopyPathIn(from), header + u".changes", header}) {
        if (FileSystem::AccessFile(path)) {
            MoveEntry(path, FileSystem::MergePath(to, FileSystem::GetNameExt(path)), false);
        }
    }
    // All is there, and a crash may only take back the last step.
    VObj::WarnAndContinue([&] { VObj::SystemCalls::SyncFolderOf(CBatchHeaderFile::PathIn(to)); });
}

}  // namespace

CIncomingDocument::CIncomingDocument(CUnicodeString documentFolder) : folder(std::move(documentFolder)) {
    PutBack(folder);
    VObj::CRollback removing([this] { PutBack(folder); });
    FileSystem::MakeDir(GetFolder(), VObj::EBelongs::ToFolder);
    removing.Commit();
}

CIncomingDocument::~CIncomingDocument() {
    if (!stays) {
        VObj::WarnAndContinue([this] {
            const CUnicodeString header = CBatchHeaderFile::PathIn(folder);
            if (FileSystem::AccessDir(GetMovedFolder(folder)) && FileSystem::AccessFile(header)) {
                FileSystem::Move(header,
                                 CBatchHeaderFile::PathIn(FileSystem::MergePath(GetMovedFolder(folder), u"new")));
            }
            PutBack(folder);
        });
    }
}

CUnicodeString CIncomingDocument::GetFolder() const {
    return FileSystem::MergePath(GetComingFolder(folder), u"new");
}

void CIncomingDocument::MoveIn() {
    const CUnicodeString coming = GetComingFolder(folder);
    const CUnicodeString old = FileSystem::MergePath(coming, u"old");
    FileSystem::MakeDir(old, VObj::EBelongs::ToFolder);
    MoveDocument(folder, old);
    const CUnicodeString moved = GetMovedFolder(folder);
    FileSystem::MoveTree(coming, moved);
    MoveDocument(FileSystem::MergePath(moved, u"new"), folder);
}

void CIncomingDocument::Stay() noexcept {
    stays = true;
    VObj::WarnAndContinue([this] { PutBack(folder); });
}

bool CIncomingDocument::IsIn(CUnicodeStringView documentFolder) {
    return FileSystem::AccessDir(GetComingFolder(documentFolder)) ||
           FileSystem::AccessDir(GetMovedFolder(documentFolder));
}

void CIncomingDocument::PutBack(CUnicodeStringView documentFolder) {
    const CUnicodeString folder(documentFolder);
    const CUnicodeString coming = GetComingFolder(folder);
    const CUnicodeString moved = GetMovedFolder(folder);
    if (FileSystem::AccessDir(moved)) {
        if (FileSystem::AccessFile(CBatchHeaderFile::PathIn(folder))) {
            FileSystem::DelTree(moved);
            return;
        }
        // What is here belongs to the new document, as long as the folder has this name.
        MoveDocument(folder, FileSystem::MergePath(moved, u"new"));
        FileSystem::MoveTree(moved, coming);
    }
    if (FileSystem::AccessDir(coming)) {
        const CUnicodeString old = FileSystem::MergePath(coming, u"old");
        if (FileSystem::AccessDir(old)) {
            MoveDocument(old, folder);
        }
        FileSystem::DelTree(coming);
    }
}

}  // namespace Kavari
