#pragma once

#include "Document/Image/PreviewCache.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pages/BatchPagesPersistentData.h"
#include "Document/Pages/PageLocker.h"
#include "Document/Pages/PageNotifications.h"
#include "Document/Pages/PageNumbersManager.h"

namespace Kavari {

class CBatch;
class CBatchPagesJointDataStorage;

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
    CBatchDocumentData& GetDocumentData() override;
    bool HasHeaderError() override;
    /// 0 for a page that the header lost, which then counts as damaged.
    int32_t GetPageNumberById(CPageId id) override { return numbers.HasPage(id) ? numbers.GetPageNumber(id) : 0; }
    CPreviewCache& GetPreviews() override { return previews; }
    void OnPageChanged(CBatchPage& page, CPageChanges kinds) override;
    void ReleasePageSession(CPageId id) override;
    int32_t ResolveStorageMode(const VObj::COptional<int32_t>& chosen) override;
    VObj::CPtr<IBatchPageDataStorage> CreatePageStorage(CPageId id, int32_t storageMode) override;
    VObj::CPtr<VObj::IObject> HoldSourceImage(const VObj::CGuid& id) override;
    void CopyReferencedSourceImage(const VObj::CGuid& id) override;

    // Pages

    const CBatchPagesArray& GetPages() const noexcept { return pages; }
    /// Null when there is none.
    CBatchPage* GetPageById(CPageId id) const;
    CBatchPage* FindPageById(CStoredPageId id) const;
    /// For pages that a caller names. To be called under the document's lock: somebody may have deleted them before.
    /// Raises ERR_KV_SOME_PAGES_ARE_DELETED; a page of another document is an internal error.
    void CheckOwnPage(const IDocumentPage& page) const;
    template <class Page>
    void CheckOwnPages(const TPagesArray<Page>& checkedPages) const {
        std::ranges::for_each(checkedPages, [this](const auto& page) { CheckOwnPage(*page); });
    }
    /// 0 without pages.
    int32_t GetLastPageNumber() const noexcept { return numbers.GetLastPageNumber(); }

    /// Called under the document's lock. Without a number the page comes last; a number in use is an internal error.
    VObj::CPtr<CBatchPage> CreatePage(const VObj::COptional<int32_t>& number, const CPageCreateData& data);

    // Locks (see also PageLocks.h)

    /// See PageLocker.h.
    void LockAndUnlockPages(const CBatchPagesArray& toLock, const CBatchPagesArray& toUnlock) {
        locker.LockAndUnlock(toLock, toUnlock);
    }
    /// Stores the pages whose locks are still owed, and raises when that fails again.
    void StoreOwedPages() { locker.ReleaseOwed(); }
    void CheckPagesNotLockedByOthers(const CBatchPagesArray& checkedPages) {
        locker.CheckNotLockedByOthers(checkedPages);
    }
    /// Whether any session holds a page.
    bool HasLockedPages() const;
    /// Whether this session holds a page for more than a release that is owed.
    bool HasHeldLocks() const;

    // Notices

    CPageNotifications& GetNotifications() noexcept { return notifications; }

    // For copies and for finding pages again on disk. All are called under the document's lock.

    /// Fills an empty collection with copies of another one's pages, whose data are there already.
    void AddCopiedPages(const VObj::CArray<CBatchPageAttributes>& records, const CBatchPages& source);
    /// Adds a page whose data were found on disk, at the end (see `CBatchPage::CreateFromStorage`).
    void RestorePage(CPageId id, CPageDataTypes items);
    /// Gives a page items that were found on disk, though its record does not name them.
    void AdoptItems(CBatchPage& page, CPageDataTypes items);
    /// For a page whose holder was killed: he may have stored items of which the header doesn't know.
    void FollowStoredItems(CBatchPage& page);
    /// Gives pages other ids, all at once. Their data are there already, and nobody holds a page.
    void RemapPageIds(const std::map<CPageId, CPageId>& newIds);
    /// After pages came from elsewhere: gives a stored id of its own to each that has another one's.
    void MakeStoredIdsUnique();

    // For the document

    /// Reads or writes the pages' part of the header; called while the document does.
    void SerializePages(VObj::CArchive& archive, int32_t documentVersion);
    /// See `CBatchLocks`.
    void ForgetFile();
    void OnHeaderStored() { locker.OnStored(); }
    void OnHeaderStoreFailed() { locker.OnStoreFailed(); }
    /// Somebody else took the page's lock, gave it back or passed it on.
    void OnForeignLock(CBatchPage& page);
    /// A page over a record of the header. It is in no list yet.
    VObj::CPtr<CBatchPage> MakePage(const CBatchPageAttributes& record);
    /// Lets go of all pages; their data stay on disk. None may be held.
    void DetachAllPages();
    /// For the next page; above those of all pages that there ever were.
    CPageId GetNextId() const noexcept { return numbers.GetNextId(); }
    /// The same as the header told when it was last read: a page that it lacks was deleted if its id is below.
    CPageId GetFirstUnknownId() const noexcept { return firstUnknownId; }
    /// Answers once the pages that are held here and that a damaged list had lost. They are back in it.
    CBatchPagesArray TakeReturnedPages() { return std::exchange(returned, {}); }
    /// For pages that bring data: the first of as many ids in a row. Once the document's lock was given back, what a
    /// killed process leaves of such a page is taken for that of a deleted one, instead of coming back as half a page.
    CPageId ReserveIds(int32_t count);
    /// No new page gets this id or one below it.
    void SkipIds(CPageId last);
    /// The source images that pages refer to.
    std::set<VObj::CGuid> GetUsedSourceImages() const;

    const VObj::CPtr<CBatchPagesJointDataStorage>& GetJointStorage() const noexcept { return jointStorage; }
    /// Brings the data that are kept together for all pages to rest.
    void CloseJointStorage();
    /// The document's files are in another folder now: goes on with the pages' data there.
    void ReopenStorages();

private:
    CBatch& document;
    CBatchPagesArray pages;
    CPageNumbersManager numbers;
    CPageId firstUnknownId;
    CBatchPagesArray returned;
    CBatchPagesPersistentData records{*this};
    VObj::CPtr<CBatchPagesJointDataStorage> jointStorage;
    CPageLocker locker;
    CPageNotifications notifications;
    CPreviewCache previews{255};

    CPageId IdOfOwnPage(const IDocumentPage& page) const;
    void SetNumbers(const CPageNumbers& newNumbers);
    template <class Edit>
    void EditPages(const CDocumentPagesArray& editedPages, Edit&& edit);

    void Insert(CBatchPage& page, const VObj::COptional<int32_t>& number);
    void StoreNewPage(CBatchPage& page, const std::function<void(CBatchPage&)>& fill, bool staysLocked);
    void Remove(const CBatchPagesArray& goingPages);
    void Attach(const CBatchPagesArray& newPages);
    void Detach(CBatchPage& page);
    void Detach(const CBatchPagesArray& goingPages);
    void CheckNumbers(VObj::CArchive& archive, const CBatchPagesPersistentData::CDifference& difference) const;
};

}  // namespace Kavari
