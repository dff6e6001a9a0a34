#pragma once

#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageNotifications.h"
#include "Document/Pages/PageNumbersManager.h"
#include "Document/Pages/PreviewCache.h"

namespace Kavari {

class CBatch;
class CBatchPagesJointDataStorage;
class CBatchPagesPersistentData;

/// The pages of a document (IDocumentPages.h), in the order of their ids. Reading the document's header adds, changes
/// and removes pages.
///
/// Operations that say so are called under the document's lock; the others take it themselves if they need it.
class CBatchPages final : public IDocumentPages, public IBatchPageOwner {
public:
    explicit CBatchPages(CBatch& owningDocument);
    ~CBatchPages() override;

    // What hosts see

    int32_t GetCount() const override { return static_cast<int32_t>(pages.size()); }
    IDocumentPage* GetAt(int32_t index) const override;
    void LockAndUnlockPages(const CDocumentPagesArray& toLock, const CDocumentPagesArray& toUnlock) override;
    CDocumentPagesArray GetAllPages() const override;
    VObj::CPtr<IDocumentPage> FindPage(int32_t number) const override;
    void DeletePages(const CDocumentPagesArray& deletedPages) override;
    void RenumberPages(const VObj::CArray<CPageNewNumber>& newNumbers) override;
    void MovePages(const CDocumentPagesArray& movedPages, const IDocumentPage* behind) override;
    void RenumberSequentially() override;
    void ReserveNumbers(int32_t first, int32_t count) override;
    void ClearPagesErrors(const CDocumentPagesArray& editedPages) override;
    void SetPagesMarkEvent(const CDocumentPagesArray& editedPages, bool isMarked) override;
    void SetPagesExportEvent(const CDocumentPagesArray& editedPages, bool isExported) override;
    void AddListener(IDocumentPagesNotification& listener, int32_t priority) override {
        notifications.AddListener(listener, priority);
    }
    void RemoveListener(IDocumentPagesNotification& listener) override { notifications.RemoveListener(listener); }

    // What pages ask (BatchPageOwner.h)

    IDocument& GetDocument() override;
    const CBatchLocks& GetLocks() override;
    const CBatchSourceImagesCollection& GetSourceImages() override;
    const IDocumentDebugOptions& GetDebugOptions() override;
    int32_t GetPageNumberById(CPageId id) override { return numbers.GetPageNumber(id); }
    CPreviewCache& GetPreviews() override { return previews; }
    void OnPageChanged(CBatchPage& page, CPageChanges kinds) override;
    int32_t ResolveStorageMode(const VObj::COptional<int32_t>& chosen) override;
    VObj::CPtr<IBatchPageDataStorage> CreatePageStorage(CPageId id, int32_t storageMode) override;
    VObj::CPtr<VObj::IObject> HoldSourceImage(const VObj::CGuid& id) override;

    // Pages

    const CBatchPagesArray& GetPages() const noexcept { return pages; }
    /// Null when there is none.
    CBatchPage* GetPageById(CPageId id) const;
    CBatchPage* FindPageById(CStoredPageId id) const;
    /// 0 without pages.
    int32_t GetLastPageNumber() const noexcept { return numbers.GetLastPageNumber(); }

    /// Called under the document's lock. Without a number the page comes last; a number in use is an internal error.
    VObj::CPtr<CBatchPage> CreatePage(const VObj::COptional<int32_t>& number, const CPageCreateData& data);

    // Locks (see also PageLocks.h)

    /// One batch of locks and releases. Takes the document's lock only when others have to see a difference. What could
    /// not be released stays owed, and is part of every later batch.
    void LockAndUnlockPages(const CBatchPagesArray& toLock, const CBatchPagesArray& toUnlock);
    /// Raises ERR_KV_SOME_PAGES_ARE_LOCKED. Locks of dead sessions don't count.
    void CheckPagesNotLockedByOthers(const CBatchPagesArray& checkedPages);
    /// Whether any session holds a page.
    bool HasLockedPages() const;
    /// Whether this session holds a page for more than a release that is owed.
    bool HasHeldLocks() const;

    // Notices

    CPageNotifications& GetNotifications() noexcept { return notifications; }

    // For copies and for finding pages again on disk. All are called under the document's lock.

    /// Fills an empty collection with copies of another one's pages, whose data are there already.
    void AddCopiedPages(const VObj::CArray<CBatchPageAttributes>& records, const CBatchPages& source);
    /// Adds a page whose data were found in the storage, at the end: as its restore data describe it, or, when they
    /// can't be read, as a new one with the items that there are.
    VObj::CPtr<CBatchPage> RestorePageFromStorage(CPageId id, VObj::CPtr<IBatchPageDataStorage> storage);
    VObj::CPtr<CBatchPage> RebuildPageFromStorage(CPageId id, VObj::CPtr<IBatchPageDataStorage> storage,
                                                  CPageDataTypes items);
    /// Gives pages other ids, all at once. Their data have been moved already, and nobody holds a page.
    void RemapPageIds(const std::map<CPageId, CPageId>& newIds);
    /// After pages came from elsewhere: gives a stored id of its own to each that has another one's.
    void MakeStoredIdsUnique();

    // For the document

    /// Reads or writes the pages' part of the header; called while the document does.
    void SerializePages(VObj::CArchive& archive, int32_t documentVersion);
    /// See `CBatchLocks`.
    void ForgetFile();
    /// Lets go of all pages; their data stay on disk. None may be held.
    void DetachAllPages();
    /// The document's files are in another folder now: the pages' data follow.
    void MoveJointStorage();
    void CloseJointStorage();

private:
    CBatch& document;
    CBatchPagesArray pages;
    CPageNumbersManager numbers;
    std::unique_ptr<CBatchPagesPersistentData> persistentData;
    VObj::CPtr<CBatchPagesJointDataStorage> jointStorage;
    CPageNotifications notifications;
    CPreviewCache previews{255};
    /// One for each lock that is still to be released.
    CBatchPagesArray owedReleases;
};

}  // namespace Kavari
