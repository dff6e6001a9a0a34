#include "Document/Batch/DocumentFolder.h"

#include "Document/Batch/BatchHeaderFile.h"
#include "Document/Batch/LockFile.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Storage/BatchPageFileDataStorage.h"
#include "Foundation/Messages.h"

#include <VObj/Files/SystemCalls.h>

#include <filesystem>

namespace Kavari::DocumentFolder {

namespace FileSystem = VObj::FileSystem;
using VObj::CUnicodeString;
using VObj::CUnicodeStringView;
using CEntries = VObj::CArray<FileSystem::CEntry>;

namespace {

bool IsOneOf(CUnicodeStringView name, std::initializer_list<CUnicodeStringView> names) {
    return std::ranges::find(names, name) != names.end();
}

/// Whether the name is a GUID and the extension.
bool IsNumbered(CUnicodeStringView name, CUnicodeStringView extension) {
    return name.ends_with(extension) && VObj::CGuid::Parse(name.substr(0, name.size() - extension.size()));
}

/// Also one that has yet to get its name.
bool IsLockFile(CUnicodeStringView name) {
    return IsOneOf(name, {u"PLFolder.loc", u"_TechBatch.loc"}) || IsNumbered(name, u".loc") ||
           IsNumbered(name, u".new");
}

bool IsContentFile(CUnicodeStringView name) {
    return IsOneOf(name, {u"options.bin", u"options.xml", u"options.json", u"user.bin"}) ||
           IsNumbered(name, u".source");
}

bool IsContainerFile(CUnicodeStringView name) {
    return std::ranges::any_of(PageItems, [name](const CPageItem& item) {
        const bool isItems = item.isJoint && name.starts_with(item.stem);
        return isItems &&
               IsOneOf(name.substr(item.stem.size()), {u".hdr", u".hdr.changes", u".hdr.changes.damaged", u".dat"});
    });
}

CEntries ListContainers(CUnicodeStringView dataFolder) {
    CEntries files = FileSystem::List(dataFolder);
    std::erase_if(files, [](const auto& entry) { return entry.isFolder || !IsContainerFile(entry.name); });
    return files;
}

/// A folder with such a name may hold files of the user's.
bool IsSharedWithUser(const FileSystem::CEntry& entry) {
    return entry.isFolder && (entry.name == u"data" || FindPageOfFolder(entry.name));
}

bool IsOwnName(CUnicodeStringView name) {
    return name.starts_with(u"header.bin") || name.starts_with(u"_TechBatch") ||
           IsOneOf(name, {u"header.copy", u"header.deleted", u"header.coming", u"header.moved"}) ||
           IsOneOf(name, {u"data", u"docdata", u"temp", u"restore", u"_PLBatch.pac"}) ||
           IsContentFile(name.substr(0, name.find(u".damaged"))) || IsLockFile(name) || FindPageOfFolder(name);
}

/// Looks at no entry more closely than it must: there is a folder for each page.
void CheckEntriesOf(const CUnicodeString& folder, bool (*isOwn)(CUnicodeStringView)) {
    std::error_code error;  // whoever needs a folder that cannot be read will say so
    std::filesystem::directory_iterator entry(VObj::SystemCalls::NativePath(folder), error);
    for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
        std::error_code unknown;
        const bool isLink = entry->is_symlink(unknown);
        if (!isLink && (entry->is_directory(unknown) || entry->is_regular_file(unknown))) {
            continue;
        }
        const CUnicodeString name = VObj::FromUtf8(entry->path().filename().native());
        if (isOwn(name)) {
            VObj::GenerateCheck(ERR_KV_BATCH_DAMAGED, FileSystem::MergePath(folder, name));
        }
    }
}

void RemoveEntry(CUnicodeStringView folder, const FileSystem::CEntry& entry) {
    const CUnicodeString path = FileSystem::MergePath(folder, entry.name);
    if (entry.isFolder) {
        FileSystem::DelTree(path);
    } else if (!IsLockFile(entry.name)) {
        FileSystem::Remove(path);
    } else {
        CLockFile::RemoveIfFree(path);  // or else somebody waits for the folder, and takes it along
    }
}

/// Does the same for many; one that fails does not keep the others.
void RemoveEntries(CUnicodeStringView folder, const CEntries& entries) {
    std::exception_ptr failure;
    for (const FileSystem::CEntry& entry : entries) {
        try {
            RemoveEntry(folder, entry);
        } catch (...) {
            failure = failure ? failure : std::current_exception();
        }
    }
    if (failure) {
        std::rethrow_exception(failure);
    }
}

void CheckIsFree(const CUnicodeString& folder) {
    for (const auto& [name, isFolder] : FileSystem::List(folder)) {
        const CUnicodeString path = FileSystem::MergePath(folder, name);
        if (isFolder) {
            CheckIsFree(path);
        } else if (!IsLockFile(name) && FileSystem::GetEntryType(path) == FileSystem::EEntryType::File &&
                   !FileSystem::IsFree(path)) {
            throw VObj::CFileException(VObj::EFileCause::SharingViolation, VObj::OsError::SharingViolation, path);
        }
    }
}

}  // namespace

void CheckEntries(CUnicodeStringView folder) {
    CheckEntriesOf(CUnicodeString(folder), IsOwnName);
    CheckEntriesOf(FileSystem::MergePath(folder, u"data"), IsContainerFile);
}

bool IsContent(const FileSystem::CEntry& entry) {
    return entry.isFolder ? entry.name == u"docdata" || IsSharedWithUser(entry) : IsContentFile(entry.name);
}

CEntries ListContent(CUnicodeStringView folder) {
    CEntries content;
    for (const FileSystem::CEntry& entry : FileSystem::List(folder)) {
        if (!IsContent(entry)) {
            continue;
        }
        if (!IsSharedWithUser(entry)) {
            content.push_back(entry);
            continue;
        }
        const CUnicodeString path = FileSystem::MergePath(folder, entry.name);
        for (const auto& [name, isFolder] : entry.name == u"data" ? ListContainers(path) : ListPageEntries(path)) {
            content.push_back({FileSystem::MergePath(entry.name, name), isFolder});
        }
    }
    return content;
}

void RemoveContent(CUnicodeStringView folder) {
    const CEntries content = ListContent(folder);
    RemoveEntries(folder, content);
    std::set<CUnicodeString> folders;
    for (const FileSystem::CEntry& entry : content) {
        folders.insert(FileSystem::GetDrivePath(entry.name));
    }
    for (const CUnicodeString& name : folders) {
        const CUnicodeString path = FileSystem::MergePath(folder, name);
        if (!name.empty() && FileSystem::List(path).empty()) {
            FileSystem::DelDir(path);
        }
    }
}

void MarkDeleted(CUnicodeStringView folder) {
    CheckIsFree(CUnicodeString(folder));
    const CUnicodeString header = CBatchHeaderFile::PathIn(folder);
    if (FileSystem::AccessFile(header)) {
        FileSystem::Move(header, CBatchHeaderFile::DeletedPathIn(folder));
        VObj::WarnAndContinue([&] { VObj::SystemCalls::SyncFolderOf(header); });
    }
}

/// The header of a deleted document goes last: it tells that there is more to delete.
void Empty(CUnicodeStringView folder) {
    CEntries entries = FileSystem::List(folder);
    const CUnicodeString deletedHeader = CBatchHeaderFile::DeletedPathIn(folder);
    std::erase_if(entries, [&](const auto& entry) { return entry.name == FileSystem::GetNameExt(deletedHeader); });
    RemoveEntries(folder, entries);
    if (FileSystem::AccessFile(deletedHeader)) {
        FileSystem::Remove(deletedHeader);
    }
}

bool IsEmpty(CUnicodeStringView folder) {
    if (!FileSystem::AccessDir(folder)) {
        return FileSystem::GetEntryType(folder) == FileSystem::EEntryType::None;
    }
    return std::ranges::all_of(FileSystem::List(folder), [](const auto& entry) { return IsLockFile(entry.name); });
}

void FinishDeletion(CUnicodeStringView folder) {
    const CUnicodeString deletedHeader = CBatchHeaderFile::DeletedPathIn(folder);
    if (FileSystem::AccessFile(CBatchHeaderFile::PathIn(folder)) || !FileSystem::AccessFile(deletedHeader)) {
        return;
    }
    RemoveContent(folder);
    CEntries rest = FileSystem::List(folder);
    std::erase_if(rest, [&](const auto& entry) {
        return !IsOwnName(entry.name) || IsSharedWithUser(entry) || entry.name == u"_PLBatch.pac" ||
               entry.name == FileSystem::GetNameExt(deletedHeader);
    });
    RemoveEntries(folder, rest);
    FileSystem::Remove(deletedHeader);
}

void MakeAndEnter(CUnicodeStringView folder, const std::function<void()>& enter) {
    constexpr int mostAttempts = 100;
    for (int attempt = 1;; ++attempt) {
        FileSystem::MakeDir(folder);
        try {
            enter();
            return;
        } catch (const VObj::CFileException& exception) {
            if (exception.Cause() != VObj::EFileCause::PathNotFound || attempt == mostAttempts) {
                throw;
            }
        }
    }
}

void RemoveIfEmpty(CUnicodeStringView folder) noexcept {
    VObj::Swallow<std::exception>([&] {
        FileSystem::DelDir(FileSystem::ResolveLinks(folder));
        if (FileSystem::GetEntryType(folder) == FileSystem::EEntryType::Link) {
            FileSystem::Remove(folder);
        }
    });
}

}  // namespace Kavari::DocumentFolder
