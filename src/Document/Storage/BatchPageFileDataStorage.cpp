/// A page's folder:
///
///     STEM.dat    an item: the versions of `SerializeDocumentVersion`, then what the item's `Serialize` writes, to the
///                 end of the file
///     Image       the folder of the page's image, which always has an "imageConverter.dat" beside it
///
/// With the picture in "Image/image.dat" goes what the page says of it: version 0, the image format, the image
/// modifications, the base converter as an object or none. That one is used; "imageConverter.dat", the same converter,
/// is for whoever finds the page's folder.
///
/// The folder of a new page is called "{GUID}.new" until the picture is in it.
///
/// STEM.dat.new, Image.new and Image.old are left by processes that were killed while they replaced an item.

#include "Document/Storage/BatchPageFileDataStorage.h"

#include "Document/Records/DocumentVersion.h"
#include "Document/Records/ImageModifications.h"
#include "Document/Records/PageImage.h"
#include "Document/Storage/FolderCopy.h"
#include "Document/Storage/FolderDocumentStorage.h"
#include "Foundation/Messages.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/FlushTogether.h>
#include <VObj/Files/ReplacedFile.h>
#include <VObj/Files/SystemCalls.h>
#include <VObj/Files/TempFile.h>
#include <VObj/Modules/ClassRegistry.h>

#include <limits>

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

/// The folder is made before the picture comes in.
bool HoldsPicture(const CUnicodeString& imageFolder) {
    return FileSystem::AccessDir(imageFolder) && !FileSystem::List(imageFolder).empty();
}

CUnicodeString PictureIn(const CUnicodeString& imageFolder) {
    return FileSystem::MergePath(imageFolder, u"image.dat");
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

VObj::CBytes PageBytesOf(const CPageImage& image) {
    VObj::CMemoryFile file;
    CArchive archive(file, CArchive::EDirection::Storing);
    archive.SerializeVersion(0);
    archive.Store(image.description.format);
    archive.Store(image.description.history);
    archive.Store(image.baseConverter);
    archive.Close();
    return file.Detach();
}

/// Nothing when the picture brings none.
VObj::COptional<CPageImage> ReadPageBytes(const ImageDocument::IDocumentStorage& storage) {
    const VObj::COptional<VObj::CBytes> bytes = GetDocumentSaver()->GetPageBytes(storage);
    if (!bytes) {
        return std::nullopt;
    }
    CPageImage image;
    VObj::CMemoryFile file(*bytes, u"image.dat");
    CArchive archive(file, CArchive::EDirection::Loading);
    archive.SerializeVersion(0);
    archive.Serialize(image.description.format, image.description.history, image.baseConverter);
    return image;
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
    FileSystem::MakeDir(folder, VObj::EBelongs::ToFolder);
}

void CBatchPageFileDataStorage::ReadFile(const CPageItem& item, const std::function<void(CArchive&)>& read) const {
    VObj::CFile file;
    WaitForFile([&] { file.Open(GetPath(item), VObj::EOpen::Read, VObj::EBelongs::ToFolder); });
    CArchive archive(file, CArchive::EDirection::Loading);
    SerializePageFileVersion(archive);
    read(archive);
}

void CBatchPageFileDataStorage::WriteFile(const CPageItem& item, const std::function<void(CArchive&)>& write) const {
    MakeFolder();
    const CUnicodeString path = GetPath(item);
    WaitForFile([&] {
        VObj::CReplacedFile file(path, VObj::EBelongs::ToFolder);
        CArchive archive(file.Content(), CArchive::EDirection::Storing);
        SerializeDocumentVersion(archive);
        write(archive);
        archive.Close();
        file.Commit();
    });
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

void CBatchPageFileDataStorage::SetItemsBuffered(const CBufferedPageItems& items) {
    CBatchPagesJointDataStorage::CItems together;
    for (const auto& [type, object] : items) {
        const CPageItem& item = GetObjectItem(type);
        const bool isThere = object && object->HasObject();
        if (IsJoint(item)) {
            together[item.storedAs] = isThere ? object : nullptr;
        } else if (isThere) {
            SetItemBuffered(type, *object);
        } else {
            Remove({type});
        }
    }
    if (!together.empty()) {
        joint->Write(page, together);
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

// The picture

CPageImage CBatchPageFileDataStorage::LoadImage() {
    const auto folderStorage = OpenFolderDocumentStorage(GetImageFolderPath());
    CPageImage image = ReadPageBytes(*folderStorage).value_or(CPageImage());
    WaitForFile([&] { image.document = GetDocumentSaver()->Load(folderStorage); });
    if (!image.baseConverter) {
        if (const auto converter = ReadItem(GetPageItem(TStorageInternalDataType::ImageConverter))) {
            image.baseConverter = VObj::As<Image::ICoordinatesConverter>(converter->CreateObject());
        }
    }
    return image;
}

VObj::COptional<CPageImageDescription> CBatchPageFileDataStorage::LoadImageDescription() {
    const auto folderStorage = OpenFolderDocumentStorage(GetImageFolderPath());
    if (!GetDocumentSaver()->Holds(*folderStorage)) {
        return std::nullopt;
    }
    const VObj::COptional<CPageImage> image = ReadPageBytes(*folderStorage);
    return image ? VObj::COptional(image->description) : std::nullopt;
}

void CBatchPageFileDataStorage::SaveImage(const CPageImage& image) {
    if (FileSystem::GetEntryType(folder) == FileSystem::EEntryType::None && SaveImageInNewFolder(image)) {
        return;
    }
    const auto saver = GetDocumentSaver();
    const CUnicodeString path = GetImageFolderPath();
    const auto folderStorage = OpenFolderDocumentStorage(path);
    if (image.baseConverter) {
        WriteFile(GetPageItem(TStorageInternalDataType::ImageConverter),
                  [&](CArchive& archive) { archive.Store(*image.baseConverter); });
    }
    if (saver->Holds(*folderStorage, image.document->GetId())) {
        saver->SetPageBytes(*folderStorage, PageBytesOf(image));
        return;
    }
    const CUnicodeString newFolder = path + u".new";
    const auto newStorage = OpenFolderDocumentStorage(newFolder);
    FileSystem::DelTree(newFolder);
    const VObj::CRollback deleting([&] { FileSystem::DelTree(newFolder); });
    SaveNewImageDocument(*image.document, storageMode, *newStorage, PageBytesOf(image));
    if (FileSystem::GetEntryType(path) == FileSystem::EEntryType::None) {  // deleting a folder takes long
        if (!VObj::CFlushTogether::TakesOver(path)) {
            VObj::CFile(PictureIn(newFolder), VObj::EOpen::Read, VObj::EBelongs::ToFolder).Flush();
        }
        WaitForFile([&] { FileSystem::MoveTree(newFolder, path); });
        return;
    }
    WaitForFile([&] { FileSystem::Move(PictureIn(newFolder), PictureIn(path), VObj::EBelongs::ToFolder); });
}

/// The page's folder appears with the picture in it. False when somebody else has made one meanwhile.
bool CBatchPageFileDataStorage::SaveImageInNewFolder(const CPageImage& image) const {
    const CUnicodeString newFolder = FileSystem::NewUnnamedPath(folder);
    VObj::CRollback deleting([&] { FileSystem::DelTree(newFolder); });
    const CBatchPageFileDataStorage whole(newFolder, page, storageMode, nullptr);
    whole.MakeFolder();
    const CUnicodeString imageFolder = whole.GetImageFolderPath();
    SaveNewImageDocument(*image.document, storageMode, *OpenFolderDocumentStorage(imageFolder), PageBytesOf(image));
    VObj::CArray<CUnicodeString> files{PictureIn(imageFolder)};
    if (image.baseConverter) {
        files.push_back(whole.GetPath(GetPageItem(TStorageInternalDataType::ImageConverter)));
        VObj::CFile file(files.back(), VObj::EOpen::CreateNew, VObj::EBelongs::ToFolder);
        CArchive archive(file, CArchive::EDirection::Storing);
        SerializeDocumentVersion(archive);
        archive.Store(*image.baseConverter);
        archive.Close();
    }
    const bool isFlushedLater = VObj::CFlushTogether::TakesOver(folder);
    if (!isFlushedLater) {
        for (const CUnicodeString& path : files) {
            VObj::SystemCalls::SyncFile(path);
        }
    }
    if (!VObj::SystemCalls::RenameNew(newFolder, folder)) {
        return false;
    }
    deleting.Commit();
    if (!isFlushedLater) {
        VObj::SystemCalls::SyncFolderOf(folder);
    }
    return true;
}

// Copying and removing

CPageDataTypes CBatchPageFileDataStorage::CopyFrom(IBatchPageDataStorage& source, CPageDataTypes types, bool mayMove) {
    auto* const files = dynamic_cast<CBatchPageFileDataStorage*>(&source);
    if (&source == this || (files != nullptr && FileSystem::CmpNames(folder, files->folder) == 0)) {
        return {};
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
    } else if (type == TDocumentPageDataType::Image) {
        SaveImage(source.LoadImage());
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
    const auto take = [&](auto type) {
        const CPageItem& item = GetPageItem(type);
        const CUnicodeString path = source.GetPath(item);
        if (!IsForeign(path) && (IsImageFolder(item) ? FileSystem::AccessDir(path) : FileSystem::AccessFile(path))) {
            MakeFolder();
            TakeFile(item, source, mayMove);
            taken.Add(type);
            if (IsImageFolder(item)) {
                FileSystem::TakeRightsOfFolder(GetPath(item));
            }
        }
    };
    // Files come first: an image alone would not be known as a page's.
    constexpr CStorageInternalDataTypes images{TStorageInternalDataType::Image};
    (types - images).ForEach(take);
    (types & images).ForEach(take);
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
            const auto take = mayMove ? FileSystem::Move : FileSystem::Copy;
            take(from, to, VObj::EBelongs::ToFolder);
        }
    });
}

void CBatchPageFileDataStorage::Remove(CPageDataTypes types) {
    const CStorageInternalDataTypes together =
        joint ? StorageInternalDataTypesOf(types & GetJointStorageDataTypes()) : CStorageInternalDataTypes();
    // On a full disk the files make room for what the containers have to note.
    if (const auto inFiles = StorageInternalDataTypesOf(types) - together; !inFiles.IsEmpty()) {
        RemoveFiles(inFiles);
    }
    if (!together.IsEmpty()) {
        joint->Delete(page, together);
    }
}

/// Removes the folder with the last item. One without any file of a page may be a user's "2019", and an "Image" in it
/// is the user's as well.
void CBatchPageFileDataStorage::RemoveFiles(CStorageInternalDataTypes types) const {
    if (!FileSystem::AccessDir(folder)) {
        return;
    }
    const VObj::CArray<FileSystem::CEntry> entries = ListPageEntries(folder);
    if (entries.empty()) {
        return;
    }
    // Images go first, as long as there is a file to tell that they are a page's.
    for (const FileSystem::CEntry& entry : entries) {
        if (types.Has(FindItemOf(entry)->storedAs)) {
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
    FileSystem::RemoveLeftovers(folder);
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
        return HoldsPicture(GetPath(item));
    }
    if (item.storedAs == TStorageInternalDataType::ImageConverter) {
        bool isInPicture = false;
        VObj::WarnAndContinue([&] { isInPicture = LoadImageDescription().has_value(); });
        if (isInPicture) {
            return true;
        }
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

VObj::CArray<FileSystem::CEntry> ListPageEntries(CUnicodeStringView folder) {
    if (FileSystem::GetEntryType(folder) != FileSystem::EEntryType::Folder) {
        return {};
    }
    VObj::CArray<FileSystem::CEntry> entries = FileSystem::List(folder);
    std::erase_if(entries, [](const auto& entry) { return FindItemOf(entry) == nullptr; });
    const bool isPageFolder = std::ranges::any_of(entries, [](const auto& entry) { return !entry.isFolder; });
    return isPageFolder ? entries : VObj::CArray<FileSystem::CEntry>();
}

void RemovePageLeftovers(CUnicodeStringView folder) {
    FileSystem::DelTree(
        FileSystem::MergePath(folder, GetFileName(GetPageItem(TStorageInternalDataType::Image)) + u".new"));
    FileSystem::RemoveLeftovers(folder);
}

CStorageInternalDataTypes FindPageItems(CUnicodeStringView folder) {
    CStorageInternalDataTypes found;
    for (const FileSystem::CEntry& entry : ListPageEntries(folder)) {
        const CPageItem& item = *FindItemOf(entry);
        if (entry.name == GetFileName(item) &&
            (!entry.isFolder || HoldsPicture(FileSystem::MergePath(folder, entry.name)))) {
            found.Add(item.storedAs);
        }
    }
    return found;
}

bool IsUnfinishedPage(CUnicodeStringView folder) {
    constexpr CStorageInternalDataTypes converter{TStorageInternalDataType::ImageConverter};
    const auto isReplaced = [](const FileSystem::CEntry& entry) { return entry.name.ends_with(u".old"); };
    return (FindPageItems(folder) - converter).IsEmpty() && std::ranges::none_of(ListPageEntries(folder), isReplaced);
}

CUnicodeString GetPageFolderName(CPageId page) {
    const std::string number = std::to_string(int64_t{page.value} + 1);
    return VObj::FromUtf8(std::string(4 - std::min<std::size_t>(number.size(), 4), '0') + number);
}

VObj::COptional<CPageId> FindPageOfFolder(CUnicodeStringView name) {
    constexpr std::size_t shortest = 4;
    constexpr std::size_t longest = 10;
    if (name.size() < shortest || name.size() > longest || (name.size() > shortest && name.front() == u'0')) {
        return std::nullopt;
    }
    int64_t number = 0;
    for (const char16_t digit : name) {
        if (digit < u'0' || digit > u'9') {
            return std::nullopt;
        }
        number = number * 10 + (digit - u'0');
    }
    const bool isPage = number > 0 && number <= std::numeric_limits<uint32_t>::max();
    return isPage ? VObj::COptional<CPageId>(CPageId{static_cast<uint32_t>(number - 1)}) : std::nullopt;
}

}  // namespace Kavari
