#pragma once

#include "Document/Page/BatchPageAttributes.h"
#include "Document/Page/BatchPageOwner.h"
#include "Document/Unavailable.h"
#include "Options/PageForOptions.h"

#include <map>

namespace Kavari {

struct CPageCreateData;

/// Items by their kinds, in stored form. Null, or an object that holds nothing, stands for an item that is not there.
using CBufferedPageItems = std::map<TDocumentPageDataType, VObj::CPtr<CBufferedObject>>;

/// A page, as its collection and the rest of the library see it.
///
/// All that is known of a page without its data is one record, which is never changed in place: `Edit` copies, changes
/// and commits it, with an undo event and a notice. The data are items of the kinds of PageDataTypes.h; the record's
/// flags say which the page has. An item is loaded when it is first asked for, changed in memory, and stored by `Save`,
/// at the latest when the last lock goes.
///
/// Others see another record: as long as an item has changed in memory only, what describes it keeps its old value
/// there.
class CBatchPage final : public IDocumentPage, public IPageForOptions {
public:
    /// A page over an existing record and storage. Without a storage it asks its owner for one when it needs it. It
    /// belongs to nobody's list yet.
    CBatchPage(IBatchPageOwner& pageOwner, const CBatchPageAttributes& record,
               VObj::CPtr<IBatchPageDataStorage> pageStorage);
    /// Data that were not saved are lost.
    ~CBatchPage() override;

    /// A new page. The items are those that the storage has already.
    static VObj::CPtr<CBatchPage> CreateNew(IBatchPageOwner& pageOwner, CPageId id, const CPageCreateData& data,
                                            VObj::CPtr<IBatchPageDataStorage> pageStorage, CPageDataTypes items);
    /// A page with the record of another one, but only these items.
    static VObj::CPtr<CBatchPage> CreateFromAttributes(IBatchPageOwner& pageOwner, const CBatchPageAttributes& record,
                                                       VObj::CPtr<IBatchPageDataStorage> pageStorage,
                                                       CPageDataTypes items);
    /// A page as it is described by the restore data of its storage, if these are among the items that can be used.
    /// Items that are of no use without a missing one are left out.
    static VObj::CPtr<CBatchPage> CreateFromStorage(IBatchPageOwner& pageOwner, CPageId id,
                                                    VObj::CPtr<IBatchPageDataStorage> pageStorage,
                                                    CPageDataTypes items);

    // What hosts see (IDocumentPage.h)

    IDocument& GetDocument() const override;
    bool IsDeleted() const override { return owner == nullptr; }
    CPageId GetId() const override { return GetAttributes().pageId; }
    int32_t GetIndex() const override;
    VObj::CGuid GetGuid() const override { return GetAttributes().guid; }
    CPageChanges GetChanges() const override { return changes; }
    bool IsLocked() const override;
    bool IsLockHeld() const override { return owner != nullptr && lockCount > 0; }
    VObj::CPtr<IDocumentPageEvent> GetLockInfo() override;
    VObj::CPtr<ICreatePageEvent> GetCreateEvent() override;
    VObj::CPtr<IDocumentPageEvent> GetImageChangeEvent() override;
    VObj::CPtr<IDocumentPageEvent> GetEditEvent() override;
    VObj::CPtr<IRecognizePageEvent> GetRecognizeEvent() override;
    VObj::CPtr<IDocumentPageEvent> GetLayoutChangeEvent() override;
    VObj::CPtr<IDocumentPageEvent> GetSynthesisEvent() override;
    VObj::CPtr<IDocumentPageEvent> GetExportEvent() override;
    VObj::CPtr<IDocumentPageEvent> GetMarkEvent() override;
    VObj::CArray<CErrorText> GetErrors() const override { return GetAttributes().errors; }
    void RemoveError(int32_t index) override;
    VObj::CPtr<IDocumentPageWarnings> GetWarnings() override;
    VObj::CUnicodeString GetLabel() const override { return GetAttributes().label; }
    void SetLabel(VObj::CUnicodeStringView label) override;
    int32_t GetCharCount() const override { return GetAttributes().charCount; }
    int32_t GetSuspiciousCharCount() const override { return GetAttributes().suspiciousCharCount; }
    bool HasSignificantBlocks() const override;
    bool IsDocumentSynthesisRequired() const override;
    VObj::COptional<bool> IsEmptyPage() const override { return GetAttributes().isEmptyPage; }
    VObj::COptional<bool> GetImageContentFlag() const override;
    int32_t GetTextLayerType() const override { return GetAttributes().createEvent.textLayerType; }
    bool HasSourceImage() const override;
    VObj::CPtr<IPropertySet> GetShellData() override;
    bool HasAuxData() const override { return !GetAttributes().auxData.IsEmpty(); }
    int32_t GetAuxDataPageIndex() const override { return GetAttributes().auxData.pageIndex; }
    void SetUndoManager(Undo::IUndoManager* manager) override;

    // What needs parts of the library that are not there yet

    void UpdateStatistics() override { RaiseUnavailable(u"texts of pages"); }
    void UpdateOutOfDateBlocks() override { RaiseUnavailable(u"page layouts"); }
    void ApplyDocumentDataToText() override { RaiseUnavailable(u"texts of pages"); }
    VObj::CPtr<ILayout> GetLayout() override { RaiseUnavailable(u"page layouts"); }
    VObj::CPtr<TextLayout::ITextStorage> GetTextStorage() override { RaiseUnavailable(u"texts of pages"); }
    VObj::CPtr<TextLayout::ITextVariantsStorage> GetTextVariantsStorage() override {
        RaiseUnavailable(u"texts of pages");
    }
    VObj::CPtr<TextLayout::IPageStructure> GetPageStructure() override { RaiseUnavailable(u"texts of pages"); }
    VObj::CPtr<IPageObjects> GetPageObjects() override { RaiseUnavailable(u"page objects"); }
    VObj::CPtr<IDocumentPageImageInfo> GetImageInfo() override { RaiseUnavailable(u"page images"); }
    VObj::CPtr<IImageDocumentContainer> GetImageDocument() override { RaiseUnavailable(u"page images"); }
    void ModifyImage(TImageOperation, const IImageOperationData*) override { RaiseUnavailable(u"page images"); }
    void ResetImageDocumentToPlaceholder() override { RaiseUnavailable(u"page images"); }
    Undo::IUndoManager* GetImageUndoManager() override { RaiseUnavailable(u"page images"); }
    VObj::COptional<CPagePreview> GetPreview(const VObj::CSize&, bool) override { RaiseUnavailable(u"page images"); }
    VObj::CPtr<AuxInfo::IPageAuxData> GetSourceAuxData() override { RaiseUnavailable(u"PDF files"); }
    VObj::CPtr<AuxInfo::IDocumentAuxData> GetStorageAuxData() override { RaiseUnavailable(u"PDF files"); }

    // What the options ask (PageForOptions.h)

    CUniquePageId GetUniquePageId() const override { return GetAttributes().uniqueId; }
    /// None: texts are not read yet.
    VObj::CArray<VObj::CUnicodeString> GetOcrLanguageNames() const override { return {}; }

    // The record

    const CBatchPageAttributes& GetAttributes() const noexcept { return *current; }
    /// What the document's header says of the page.
    const CBatchPageAttributes& GetPersistedAttributes() const noexcept { return *persisted; }
    /// Commits a changed copy. A page of a collection must be held. An item whose flag is gone goes with it.
    void SetAttributes(CBatchPageAttributes record);
    /// The same for a change of some fields.
    template <class Change>
    void Edit(Change&& change) {
        CBatchPageAttributes record = GetAttributes();
        std::forward<Change>(change)(record);
        SetAttributes(std::move(record));
    }
    /// Takes over what another process made of the page, which nobody holds here. Called while the header is read.
    void SetAttributesUnlocked(const CBatchPageAttributes& record);
    /// Gives the page other ids, without a notice. Nobody holds the page.
    void SetIdAndDataId(CPageId id, CStoredPageId storedId);

    // Each of these is an edit.

    void ClearErrors();
    void SetMarkEvent(bool isMarked);
    void SetExportEvent(bool isExported);
    void SetSourceImageRef(CBatchPageSourceImageRef reference);

    // For the collection

    /// How often the page is held. The first lock and the last release go with a record in the document's table of
    /// locks, which the collection adds and removes.
    int32_t GetLockCount() const noexcept { return lockCount; }
    /// Who holds the page, and since when; nothing when nobody does.
    CBatchEvent GetLockRecord() const;
    void AddLock();
    /// The last release saves the page and lets go of its data. When it cannot be saved, it raises: the page then stays
    /// held once.
    void ReleaseLock(int32_t count);
    /// The page is no longer held, whatever was made of it: somebody else has its lock, since ours was never stored.
    /// Data that were not saved are lost, with a warning.
    void DropLocks();

    /// Set while the page is in the collection's list: changes then need the page's lock, and are announced.
    void SetLockRequired(bool isRequired) noexcept { isLockRequired = isRequired; }
    bool IsLockRequired() const noexcept { return isLockRequired; }
    /// The page leaves its document for good. Nobody holds it.
    void Detach();

    /// Adds to the kinds of changes and tells the collection. `Number` makes the page look its number up again.
    void NotifyChanged(CPageChanges kinds);
    /// The listeners know of all changes.
    void ResetChanges() noexcept { changes = {}; }
    void InvalidatePreview();

    // Where the data are

    IBatchPageDataStorage& GetDataStorage() const;
    /// The data are in another place now: goes on with a new storage.
    void ResetDataStorage() noexcept { storage = nullptr; }
    int32_t GetStorageMode() const;
    /// All that is stored of the page; with the restore data unless the document does without.
    CPageDataTypes GetStoredDataTypes() const;
    /// Puts the page's data, with what has changed in memory, into another storage. Answers the record that goes with
    /// them.
    CBatchPageAttributes CopyTo(IBatchPageDataStorage& target);

    // The data. Unless it says otherwise, the page must be held. Objects are of the classes that PageDataTypes.h names;
    // images and restore data are internal errors. An item that the storage has lost counts as missing, with a warning.

    /// The loaded item, never null: an empty object when the page has none. Only shell data may be changed in place.
    template <class T>
    VObj::CPtr<T> GetItem(TDocumentPageDataType type) {
        VObj::CPtr<T> item = VObj::As<T>(LoadItem(type));
        VObj::Verify(static_cast<bool>(item));
        return item;
    }
    /// Null without the item. The page need not be held.
    VObj::CPtr<CBufferedObject> GetItemBuffered(TDocumentPageDataType type) const;
    /// Replaces the item by a copy of the object, which can be undone; null removes it.
    void SetItem(TDocumentPageDataType type, const VObj::IObject* item);
    /// Replaces the layout, the text and all that was found with them by what is given; what is missing, the page no
    /// longer has. The objects are shared, not copied.
    void SetBufferedData(const CBufferedPageItems& items);
    /// Both parts may be null. It cannot be undone.
    void SetAuxData(VObj::CPtr<CBufferedObject> documentPart, VObj::CPtr<CBufferedObject> pagePart);

    // These three lock the page for themselves.

    /// Deletes the layout, the text and all that was found with them.
    void DeleteLayout();
    /// Deletes the text, its structure and what the synthesis made of it.
    void DeleteText();
    /// Deletes what the synthesis made of the text. With `resetText` the text is set back to what was recognised.
    void DeletePageStructure(bool resetText);

    /// Stores what has changed. Each item is stored as a whole or as it was before; those that could not be are still
    /// in memory, and the failure is raised.
    void Save();
    /// What `Save` would store or remove.
    CPageDataTypes GetModifiedDataTypes() const noexcept { return modified; }
    /// Stores the page and lets go of its data. False when somebody still uses them, or it cannot be stored: the page
    /// then keeps them.
    bool TrySaveAndUnload();

private:
    using CRecord = std::shared_ptr<const CBatchPageAttributes>;
    enum class EUndo { None, Recorded };
    class CUndoEvent;

    /// Null for a deleted page.
    IBatchPageOwner* owner;
    mutable VObj::CPtr<IBatchPageDataStorage> storage;
    /// Most of the time one and the same.
    CRecord current;
    CRecord persisted;

    CPageChanges changes{TDocumentPageChange::New};
    /// 0 until it is looked up.
    mutable int32_t cachedIndex = 0;
    int32_t lockCount = 0;
    bool isLockRequired = false;
    bool isRestoreDataOutdated = false;

    /// An item that came in stored form stays a buffered object until somebody asks for it.
    std::map<TDocumentPageDataType, VObj::CPtr<VObj::IObject>> loadedItems;
    /// Those that the storage does not have as the page has them, or should no longer have.
    CPageDataTypes modified;
    CPageDataTypes stored;
    /// Of the shell data as they are stored.
    VeskTools::CCRC32Context::Hash shellDataChecksum{};

    IBatchPageOwner& GetOwner() const;
    void Commit(CBatchPageAttributes record, EUndo undo, CBufferedPageItems newItems = {});
    void AddUndoEvent(const CBatchPageAttributes& newRecord, const CBufferedPageItems& newItems);
    void ReplaceItems(CPageFlags newFlags, const CBufferedPageItems& newItems);
    void UpdatePersisted();

    VObj::CPtr<VObj::IObject> LoadItem(TDocumentPageDataType type);
    VObj::CPtr<CBufferedObject> FindItem(TDocumentPageDataType type) const;
    void FindChangedShellData();
    void StoreItems();
    bool HasRestoreData() const;
    void Unload();
};

}  // namespace Kavari
