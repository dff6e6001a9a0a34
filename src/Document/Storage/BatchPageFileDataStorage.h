#pragma once

#include "Document/Storage/BatchPageDataStorage.h"
#include "Document/Storage/BatchPagesJointDataStorage.h"

#include <VObj/Files/FileSystem.h>

#include <functional>

namespace Kavari {

/// The storage of a page in a folder of its own: a file for each item, named after its stem, and a folder for the
/// image. What is kept together for all pages goes to their joint storage, if there is one.
///
/// An item is written beside the old one, which it then replaces. Files that somebody else holds are waited for up to
/// ten seconds. A file of a newer version raises ERR_KV_PAGE_CREATED_BY_NEWER_PL_VERSION.
class CBatchPageFileDataStorage final : public IBatchPageDataStorage {
public:
    /// Touches nothing: the first item makes the folder.
    CBatchPageFileDataStorage(VObj::CUnicodeString pageFolder, CPageId pageId, int32_t imageStorageMode,
                              VObj::CPtr<CBatchPagesJointDataStorage> jointStorage)
        : folder(std::move(pageFolder)), page(pageId), storageMode(imageStorageMode), joint(std::move(jointStorage)) {}

    VObj::CPtr<CBufferedObject> GetItemBuffered(TDocumentPageDataType type) override;
    void SetItemBuffered(TDocumentPageDataType type, const CBufferedObject& item) override;
    void SetItemsBuffered(const CBufferedPageItems& items) override;
    CBatchPageAttributesBase LoadRestoreAttributes() override;
    void SaveRestoreAttributes(const CBatchPageAttributesBase& attributes) override;
    CPageImage LoadImage() override;
    void SaveImage(const CPageImage& image) override;
    VObj::COptional<CPageImageDescription> LoadImageDescription() override;
    VObj::CUnicodeString GetImageFolderPath() const override;
    /// Moved items return to the source when a later step fails.
    CPageDataTypes CopyFrom(IBatchPageDataStorage& source, CPageDataTypes types, bool mayMove) override;
    /// A file that cannot be removed is a warning.
    void Remove(CPageDataTypes types) override;

    /// What can be read. A damaged item counts as missing, with a warning; one of a newer version raises.
    CPageDataTypes FindUsableItems();

private:
    const VObj::CUnicodeString folder;
    const CPageId page;
    /// How images are saved.
    const int32_t storageMode;
    const VObj::CPtr<CBatchPagesJointDataStorage> joint;

    bool IsJoint(const CPageItem& item) const noexcept { return joint && item.isJoint; }
    VObj::CUnicodeString GetPath(const CPageItem& item) const;
    void MakeFolder() const;
    void ReadFile(const CPageItem& item, const std::function<void(VObj::CArchive&)>& read) const;
    bool SaveImageInNewFolder(const CPageImage& image) const;
    void WriteFile(const CPageItem& item, const std::function<void(VObj::CArchive&)>& write) const;
    VObj::CPtr<CBufferedObject> ReadItem(const CPageItem& item) const;
    bool IsUsable(const CPageItem& item);
    void CopyAsBytes(IBatchPageDataStorage& source, TDocumentPageDataType type);
    CPageDataTypes TakeFiles(const CBatchPageFileDataStorage& source, CStorageInternalDataTypes types, bool mayMove);
    void TakeFile(const CPageItem& item, const CBatchPageFileDataStorage& source, bool mayMove) const;
    void RemoveFiles(CStorageInternalDataTypes types) const;
    void RemoveEmptyFolder() const;
};

struct CExistingPageStorage {
    /// Null when nothing of the page can be used.
    VObj::CPtr<IBatchPageDataStorage> storage;
    CPageDataTypes types;
};
/// Opens a page folder that was found on disk, beside the joint storage that belongs to it, and answers what there is.
/// A damaged item counts as missing, with a warning; its file stays.
CExistingPageStorage OpenExistingPageStorage(VObj::CUnicodeStringView folder, CPageId page,
                                             VObj::CPtr<CBatchPagesJointDataStorage> joint);

/// What is a page's in its folder, if only as the remains of a killed process. Nothing without a file that tells such a
/// folder from a user's "2019".
VObj::CArray<VObj::FileSystem::CEntry> ListPageEntries(VObj::CUnicodeStringView folder);
/// Whether a page's folder has nothing in it yet but what somebody had begun to store when he was killed.
bool IsUnfinishedPage(VObj::CUnicodeStringView folder);
/// Deletes what killed processes had begun to store for a page that is there.
void RemovePageLeftovers(VObj::CUnicodeStringView folder);

/// The items in a page's folder, whether they can be read or not.
CStorageInternalDataTypes FindPageItems(VObj::CUnicodeStringView folder);

/// The name of a page's folder: its id + 1 in at least four digits.
VObj::CUnicodeString GetPageFolderName(CPageId page);
/// Nothing for any other name. A user's folder "2019" has such a name too.
VObj::COptional<CPageId> FindPageOfFolder(VObj::CUnicodeStringView name);

}  // namespace Kavari
