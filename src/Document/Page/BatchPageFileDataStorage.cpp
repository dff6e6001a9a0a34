/// A page's folder:
///
///     STEM.dat    an item: the versions of `SerializeDocumentVersion`, then what the item's `Serialize` writes, to the
///                 end of the file
///     Image       the folder of the page's image, which always has an "imageConverter.dat" beside it
///
/// STEM.dat.new, Image.new and Image.old are left by processes that were killed while they replaced an item.

#include "Document/Page/BatchPageFileDataStorage.h"

#include "Document/Batch/DocumentVersion.h"
#include "Document/Batch/FolderRights.h"
#include "Document/Page/BatchPageAttributes.h"
#include "Document/Unavailable.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>
#include <VObj/Files/TempFile.h>
#include <VObj/Modules/ClassRegistry.h>

#include <charconv>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::CArchive;
using VObj::CUnicodeString;
using VObj::CUnicodeStringView;
using VObj::Verify;

namespace {

constexpr bool IsImageFolder(const CPageItem& item) {
    return item.storedAs == TStorageInternalDataType::Image;
}

CUnicodeString GetFileName(const CPageItem& item) {
    return CUnicodeString(item.stem) + (IsImageFolder(item) ? u"" : u".dat");
}

/// The item that an entry of a page's folder belongs to, if only as the remains of a killed process; or null.
const CPageItem* FindItemOf(const FileSystem::CEntry& entry) {
    const auto isOwner = [&entry](const CPageItem& item) {
        const CUnicodeString name = GetFileName(item);
        return entry.isFolder == IsImageFolder(item) &&
               (entry.name == name || entry.name == name + u".new" || entry.name == name + u".old");
    };
    const auto* const found = std::ranges::find_if(PageItems, isOwner);
    return found != PageItems.end() ? found : nullptr;
}

/// Restore data and images are no objects.
const CPageItem& GetObjectItem(TDocumentPageDataType type) {
    const CPageItem& item = GetPageItem(type);
    Verify(!item.className.empty());
    return item;
}

void WaitForFile(const std::function<void()>& access) {
    VeskTools::CBusyFileAccessSettings settings(10000);
    AccessBusyFile(settings, access);
}

void SerializePageFileVersion(CArchive& archive) {
    try {
        SerializeDocumentVersion(archive);
    } catch (const VObj::CCheckException& exception) {
        if (exception.Is(VObj::ERR_BAD_ARCHIVE_VERSION)) {
            VObj::GenerateCheck(ERR_KV_PAGE_CREATED_BY_NEWER_PL_VERSION);
        }
        throw;
    }
}

/// Puts a folder in another's place; that one goes only when it has succeeded.
void ReplaceFolder(const CUnicodeString& newFolder, const CUnicodeString& path) {
    const CUnicodeString oldFolder = path + u".old";
    const bool isThere = FileSystem::AccessDir(path);
    if (isThere) {
        FileSystem::DelTree(oldFolder);
        FileSystem::MoveTree(path, oldFolder);
    }
    VObj::CRollback returning([&] {
        if (isThere) {
            FileSystem::MoveTree(oldFolder, path);
        }
    });
    FileSystem::MoveTree(newFolder, path);
    returning.Commit();
    VObj::WarnAndContinue([&] { FileSystem::DelTree(oldFolder); });
}

void CopyOverFolder(const CUnicodeString& from, const CUnicodeString& to) {
    const CUnicodeString newFolder = to + u".new";
    FileSystem::DelTree(newFolder);
    VObj::CRollback deleting([&] { FileSystem::DelTree(newFolder); });
    CopyFolder(from, newFolder);
    ReplaceFolder(newFolder, to);
    deleting.Commit();
}

}  // namespace

CUnicodeString CBatchPageFileDataStorage::GetPath(const CPageItem& item) const {
    return FileSystem::MergePath(folder, GetFileName(item));
}

CUnicodeString CBatchPageFileDataStorage::GetImageFolderPath() const {
    return GetPath(GetPageItem(TStorageInternalDataType::Image));
}

// Reading and writing

void CBatchPageFileDataStorage::MakeFolder() const {
    if (!FileSystem::AccessDir(folder)) {
        FileSystem::MakeDir(folder);
        TakeRightsOfFolder(folder);
    }
}

void CBatchPageFileDataStorage::ReadFile(const CPageItem& item, const std::function<void(CArchive&)>& read) const {
    VObj::CFile file;
    WaitForFile([&] { file.Open(GetPath(item), VObj::EOpen::Read); });
    CArchive archive(file, CArchive::EDirection::Loading);
    SerializePageFileVersion(archive);
    read(archive);
}

void CBatchPageFileDataStorage::WriteFile(const CPageItem& item, const std::function<void(CArchive&)>& write) const {
    MakeFolder();
    const CUnicodeString path = GetPath(item);
    const bool isNew = !FileSystem::AccessFile(path);
    WaitForFile([&] {
        VObj::CReplacedFile file(path);
        CArchive archive(file.Content(), CArchive::EDirection::Storing);
        SerializeDocumentVersion(archive);
        write(archive);
        archive.Close();
        file.Commit();
    });
    if (isNew) {
        TakeRightsOfFolder(path);
    }
}

VObj::CPtr<CBufferedObject> CBatchPageFileDataStorage::ReadItem(const CPageItem& item) const {
    if (IsJoint(item)) {
        return joint->Read(item.storedAs, page);
    }
    if (!FileSystem::AccessFile(GetPath(item))) {
        return nullptr;
    }
    auto object = VObj::Make<CBufferedObject>();
    ReadFile(item, [&](CArchive& archive) {
        const int64_t size = archive.Remaining();
        archive.Check(size <= std::numeric_limits<int32_t>::max());
        object->ReadData(archive, static_cast<int32_t>(size), item.className);
    });
    return object;
}

VObj::CPtr<CBufferedObject> CBatchPageFileDataStorage::GetItemBuffered(TDocumentPageDataType type) {
    return ReadItem(GetObjectItem(type));
}

void CBatchPageFileDataStorage::SetItemBuffered(TDocumentPageDataType type, const CBufferedObject& object) {
    const CPageItem& item = GetObjectItem(type);
    Verify(object.HasObject());
    if (IsJoint(item)) {
        joint->Write(item.storedAs, page, object);
    } else {
        WriteFile(item, [&](CArchive& archive) { object.WriteData(archive); });
    }
}

CBatchPageAttributesBase CBatchPageFileDataStorage::LoadRestoreAttributes() {
    CBatchPageAttributesBase attributes;
    ReadFile(GetPageItem(TStorageInternalDataType::Restore), [&](CArchive& archive) { archive.Serialize(attributes); });
    return attributes;
}

void CBatchPageFileDataStorage::SaveRestoreAttributes(const CBatchPageAttributesBase& attributes) {
    WriteFile(GetPageItem(TStorageInternalDataType::Restore), [&](CArchive& archive) { archive.Store(attributes); });
}

// Copying and removing

CPageDataTypes CBatchPageFileDataStorage::CopyFrom(IBatchPageDataStorage& source, CPageDataTypes types, bool mayMove) {
    auto* const files = dynamic_cast<CBatchPageFileDataStorage*>(&source);
    if (&source == this || (files != nullptr && FileSystem::CmpNames(folder, files->folder) == 0)) {
        return {};
    }
    if (files == nullptr && types.Has(TDocumentPageDataType::Image)) {
        RaiseUnavailable(u"images of pages");
    }
    CPageDataTypes inFiles;
    types.ForEach([&](auto type) {
        const CPageItem& item = GetPageItem(type);
        inFiles.Set(type, files != nullptr && !IsJoint(item) && !files->IsJoint(item));
    });
    (types - inFiles).ForEach([&](auto type) { CopyAsBytes(source, type); });
    // These come last: what was moved must return when a later step fails.
    return inFiles.IsEmpty() ? CPageDataTypes() : TakeFiles(*files, StorageInternalDataTypesOf(inFiles), mayMove);
}

void CBatchPageFileDataStorage::CopyAsBytes(IBatchPageDataStorage& source, TDocumentPageDataType type) {
    if (type == TDocumentPageDataType::Restore) {
        SaveRestoreAttributes(source.LoadRestoreAttributes());
    } else if (const VObj::CPtr<CBufferedObject> object = source.GetItemBuffered(type)) {
        SetItemBuffered(type, *object);
    } else {
        Remove({type});
    }
}

/// Answers what was moved.
CPageDataTypes CBatchPageFileDataStorage::TakeFiles(const CBatchPageFileDataStorage& source,
                                                    CStorageInternalDataTypes types, bool mayMove) {
    CStorageInternalDataTypes taken;
    VObj::CRollback returning([&] {
        if (mayMove) {
            taken.ForEach(
                [&](auto type) { VObj::WarnAndContinue([&] { source.TakeFile(GetPageItem(type), *this, true); }); });
        }
    });
    types.ForEach([&](auto type) {
        const CPageItem& item = GetPageItem(type);
        const CUnicodeString path = source.GetPath(item);
        if (IsImageFolder(item) ? FileSystem::AccessDir(path) : FileSystem::AccessFile(path)) {
            MakeFolder();
            TakeFile(item, source, mayMove);
            taken.Add(type);
            TakeRightsOfFolder(GetPath(item));
        }
    });
    RemoveFiles(types - taken);
    returning.Commit();
    if (!mayMove || taken.IsEmpty()) {
        return {};
    }
    VObj::WarnAndContinue([&] { source.RemoveEmptyFolder(); });
    return DocumentPageDataTypesOf(taken);
}

void CBatchPageFileDataStorage::TakeFile(const CPageItem& item, const CBatchPageFileDataStorage& source,
                                         bool mayMove) const {
    const CUnicodeString from = source.GetPath(item);
    const CUnicodeString to = GetPath(item);
    WaitForFile([&] {
        if (IsImageFolder(item)) {
            mayMove ? ReplaceFolder(from, to) : CopyOverFolder(from, to);
        } else {
            mayMove ? FileSystem::Move(from, to) : FileSystem::Copy(from, to);
        }
    });
}

void CBatchPageFileDataStorage::Remove(CPageDataTypes types) {
    CStorageInternalDataTypes inFiles = StorageInternalDataTypesOf(types);
    if (joint) {
        const CStorageInternalDataTypes together = StorageInternalDataTypesOf(types & GetJointStorageDataTypes());
        joint->Delete(page, together);
        inFiles = inFiles - together;
    }
    if (!inFiles.IsEmpty()) {
        RemoveFiles(inFiles);
    }
}

/// Removes the folder with the last item. One without any file of a page may be a user's "2019", and an "Image" in it
/// is the user's as well.
void CBatchPageFileDataStorage::RemoveFiles(CStorageInternalDataTypes types) const {
    if (!FileSystem::AccessDir(folder)) {
        return;
    }
    const VObj::CArray<FileSystem::CEntry> entries = FileSystem::List(folder);
    const auto isPageFile = [](const auto& entry) { return !entry.isFolder && FindItemOf(entry) != nullptr; };
    if (std::ranges::none_of(entries, isPageFile)) {
        return;
    }
    // Images go first, as long as there is a file to tell that they are a page's.
    for (const FileSystem::CEntry& entry : entries) {
        const CPageItem* const item = FindItemOf(entry);
        if (item != nullptr && types.Has(item->storedAs)) {
            const CUnicodeString path = FileSystem::MergePath(folder, entry.name);
            if (entry.isFolder) {
                FileSystem::DelTree(path);
            } else {
                VObj::WarnAndContinue([&] { WaitForFile([&] { FileSystem::Remove(path); }); });
            }
        }
    }
    RemoveEmptyFolder();
}

void CBatchPageFileDataStorage::RemoveEmptyFolder() const {
    if (FileSystem::List(folder).empty()) {
        VObj::TempFile::IsTempDir(folder) ? VObj::TempFile::DeleteDir(folder) : FileSystem::DelDir(folder);
    }
}

// Page folders that were found

CPageDataTypes CBatchPageFileDataStorage::FindUsableItems() {
    CStorageInternalDataTypes found;
    for (const CPageItem& item : PageItems) {
        found.Set(item.storedAs, IsUsable(item));
    }
    return DocumentPageDataTypesOf(found);
}

bool CBatchPageFileDataStorage::IsUsable(const CPageItem& item) {
    if (IsImageFolder(item)) {
        return FileSystem::AccessDir(GetPath(item));
    }
    try {
        if (item.storedAs == TStorageInternalDataType::Restore) {
            if (!FileSystem::AccessFile(GetPath(item))) {
                return false;
            }
            LoadRestoreAttributes();
            return true;
        }
        const VObj::CPtr<CBufferedObject> object = ReadItem(item);
        if (object && VObj::IsStorableClassName(item.className)) {
            object->CreateObject();
        }
        return static_cast<bool>(object);
    } catch (const VObj::CCheckException& exception) {
        if (exception.Is(ERR_KV_PAGE_CREATED_BY_NEWER_PL_VERSION)) {
            throw;
        }
        VObj::Warning(exception);
    } catch (const VObj::CFileException& exception) {
        if (exception.Cause() != VObj::EFileCause::EndOfFile) {
            throw;
        }
        VObj::Warning(exception);
    }
    return false;
}

CExistingPageStorage OpenExistingPageStorage(CUnicodeStringView folder, CPageId page,
                                             VObj::CPtr<CBatchPagesJointDataStorage> joint) {
    const auto storage = VObj::Make<CBatchPageFileDataStorage>(CUnicodeString(folder), page, 0, std::move(joint));
    const CPageDataTypes types = storage->FindUsableItems();
    return {types.IsEmpty() ? nullptr : storage, types};
}

CUnicodeString GetPageFolderName(CPageId page) {
    const std::string number = std::to_string(int64_t{page.value} + 1);
    return VObj::FromUtf8(std::string(4 - std::min<std::size_t>(number.size(), 4), '0') + number);
}

VObj::COptional<CPageId> FindPageOfFolder(CUnicodeStringView name) {
    const std::string digits = VObj::ToUtf8(name);
    uint32_t number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    const CPageId page{number - 1};
    return number > 0 && GetPageFolderName(page) == name ? VObj::COptional<CPageId>(page) : std::nullopt;
}

}  // namespace Kavari
