#pragma once

#include "Document/Page/BatchPageContentChanges.h"
#include "Document/Page/BatchPageOwner.h"
#include "Document/Records/BatchPageAttributes.h"
#include "Document/Unavailable.h"
#include "Foundation/Interfaces/UndoGroup.h"
#include "Options/PageForOptions.h"

#include <Kavari/IDocumentPageDataSetter.h>

#include <map>

namespace Kavari {

class CBatchPageObjectsTracer;
class CImageDocument;
class CImageDocumentContainer;
struct CErasedAreas;
struct CPageCreateData;
struct CPreparedImageInfo;

/// What recognition says of a page beside its layout and texts.
struct CPageRecognitionResult {
    VObj::CEnumSet<TBlockType> blockTypes;
    /// False for a page that was only analysed.
    bool isRecognized = false;
    /// Whether there may be something left to read.
    bool resultFlag = false;
    /// With a recognised page one of them is not zero.
    CPageHash firstValue{};
    CPageHash secondValue{};
};

/// A page, as its collection and the rest of the library see it.
///
/// All that is known of a page without its data is one record, which is never changed in place: `Edit` copies, changes
/// and commits it, with an undo event and a notice. The data are items of the kinds of PageDataTypes.h; the record's
/// flags say which the page has.
///
/// An item is loaded when it is first asked for. From then on it is one and the same object, which the page lets go of
/// with its last lock: other content is loaded into it. Whoever has it may change it in place; the layout, the text and
/// the page structure tell the page of it, what hosts can change of the others it finds by itself, and for the rest
/// there is `MarkItemChanged`. What has changed in memory is stored by `Save`, at the latest when the last lock goes.
///
/// Others see another record: as long as an item has changed in memory only, what describes it keeps its old value
/// there.
///
/// The class lies in several sources: BatchPage.cpp (the record, locks), BatchPageItems.cpp (loading and replacing
/// items), BatchPageStoring.cpp (their way to the disk), BatchPageContent.cpp (what follows from edits),
/// BatchPageUndo.cpp, BatchPageImage.cpp (picture, previews), BatchPageAuxData.cpp (what a PDF file says).
class CBatchPage final : public IDocumentPage,
                         public IPageForOptions,
                         public ZAZariruz::IDocumentPageDataSetter,
                         public DAVovuvo::IDocumentPageDataSetter,
                         private IBatchPageContentChangesNotify {
public:
    /// A page over an existing record and storage. Without a storage it asks its owner for one when it needs it. It
    /// belongs to nobody's list yet.
    CBatchPage(IBatchPageOwner& pageOwner, const CBatchPageAttributes& record,
               VObj::CPtr<IBatchPageDataStorage> pageStorage);
    /// Data that were not saved are lost.
    ~CBatchPage() override;

    /// A new page. The items are those that the storage has already. The picture, if one comes along, is in memory.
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
    /// Has a record that is older than the stored items, or lost, say of the picture what is stored with it. Else the
    /// layout would pass for that of another picture.
    static void FollowStoredPicture(CBatchPageAttributesBase& record, IBatchPageDataStorage& pageStorage);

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
    void UpdateStatistics() override;
    bool HasSignificantBlocks() const override;
    bool IsDocumentSynthesisRequired() const override;
    VObj::COptional<bool> IsEmptyPage() const override { return GetAttributes().isEmptyPage; }
    VObj::COptional<bool> GetImageContentFlag() const override;
    int32_t GetTextLayerType() const override { return GetAttributes().createEvent.textLayerType; }
    bool HasSourceImage() const override;
    VObj::CPtr<IDocumentPageImageInfo> GetImageInfo() override;
    VObj::CPtr<ILayout> GetLayout() override;
    VObj::CPtr<TextLayout::ITextStorage> GetTextStorage() override;
    VObj::CPtr<TextLayout::ITextVariantsStorage> GetTextVariantsStorage() override;
    VObj::CPtr<TextLayout::IPageStructure> GetPageStructure() override;
    VObj::CPtr<IPageObjects> GetPageObjects() override;
    VObj::CPtr<IPropertySet> GetShellData() override;
    void UpdateOutOfDateBlocks() override;
    void ApplyDocumentDataToText() override;
    VObj::CPtr<IImageDocumentContainer> GetImageDocument() override;
    void ModifyImage(TImageOperation operation, const IImageOperationData* parameters) override;
    void ResetImageDocumentToPlaceholder() override;
    /// The page's own.
    Undo::IUndoManager* GetImageUndoManager() override;
    VObj::COptional<CPagePreview> GetPreview(const VObj::CSize& size, bool cachedOnly) override;
    bool HasAuxData() const override { return !GetAttributes().picture.auxData.IsEmpty(); }
    int32_t GetAuxDataPageIndex() const override { return GetAttributes().picture.auxData.pageIndex; }
    VObj::CPtr<AuxInfo::IPageAuxData> GetSourceAuxData() override;
    VObj::CPtr<AuxInfo::IDocumentAuxData> GetStorageAuxData() override;
    /// A manager is for the layout and the text too, which are loaded first and record their own changes.
    void SetUndoManager(Undo::IUndoManager* manager) override;

    // What the options ask (PageForOptions.h)

    CUniquePageId GetUniquePageId() const override { return GetAttributes().uniqueId; }
    VObj::CArray<VObj::CUnicodeString> GetOcrLanguageNames() const override;

    // What readers of older documents set (IDocumentPageDataSetter.h, BatchPageOldData.cpp)

    void SetPageAttributes(const COldPageAttributes& attributes) override;
    void SetPageData(const COldPageData& data) override;
    void SetAuxData(VObj::CUnicodeStringView pdfPath, VObj::CUnicodeStringView password, int32_t pageIndex,
                    const VObj::CGuid& auxDataId) override;
    void SetSourceFile(VObj::CUnicodeStringView path, int32_t index) override;
    void SetRecognized(TFontDetectionMode fontDetectionMode) override;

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
    /// The same for what is no step of undo.
    template <class Change>
    void EditWithoutUndo(Change&& change) {
        VerifyLockHeld();
        CBatchPageAttributes record = GetAttributes();
        std::forward<Change>(change)(record);
        Commit(std::move(record), EUndo::None);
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
    /// The results were made with the document's options as they are now, whose hash this is.
    void SetDocumentSynthesisHash(const CPageHash& hash);
    /// Takes over what recognition says. With `keepsPrevious` it has found nothing left to read, which is no step of
    /// undo for a page that was recognised before.
    void ApplyRecognitionResult(const CPageRecognitionResult& result, bool keepsPrevious);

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
    // the picture and the restore data are internal errors. An item that is damaged, or that the storage has lost,
    // counts as missing, with a warning; what the page's record says of it stays.

    /// The loaded item, never null: an empty object when the page has none.
    template <class T>
    VObj::CPtr<T> GetItem(TDocumentPageDataType type) {
        VObj::CPtr<T> item = VObj::As<T>(LoadItem(type));
        VObj::Verify(static_cast<bool>(item));
        return item;
    }
    /// An object of the caller's own, or null without the item. The page need not be held.
    template <class T>
    VObj::CPtr<T> CopyItem(TDocumentPageDataType type) {
        return VObj::As<T>(MakeCopy(type));
    }
    /// The same in stored form. Most items need not be loaded for it.
    VObj::CPtr<CBufferedObject> GetItemBuffered(TDocumentPageDataType type);

    /// Replaces the item by a copy of the object, which can be undone; null removes it.
    void SetItem(TDocumentPageDataType type, const VObj::IObject* item);
    /// The same for several at once; the others stay. The objects are shared, not copied.
    void SetItems(const CBufferedPageItems& items);
    /// Replaces the layout, the text and all that was found with them by what is given; what is missing, the page no
    /// longer has.
    void SetBufferedData(const CBufferedPageItems& items);
    /// Both parts may be null. It cannot be undone.
    void SetAuxData(VObj::CPtr<CBufferedObject> documentPart, VObj::CPtr<CBufferedObject> pagePart);
    /// A loaded item was changed in place: the page has it now, and has to store it. While undo is at work the record
    /// stays as it is, since that comes back by itself.
    void MarkItemChanged(TDocumentPageDataType type);

    // These three lock the page for themselves.

    /// Deletes the layout, the text and all that was found with them.
    void DeleteLayout();
    /// Deletes the text, its structure and what the synthesis made of it.
    void DeleteText();
    /// Deletes what the synthesis made of the text; with `resetText` also what it made the letters look like.
    void DeletePageStructure(bool resetText);

    /// Stores what has changed. The picture is stored as a whole or as it was before, and so are the layout, the texts
    /// and all that was found with them, together; what could not be stored is still in memory, and the failure is
    /// raised.
    void Save();
    /// What `Save` would store or remove.
    CPageDataTypes GetModifiedDataTypes() const noexcept { return modified; }
    /// Stores the page and lets go of its data. False when somebody still uses them, or it cannot be stored: the page
    /// then keeps them.
    bool TrySaveAndUnload();
    /// Whether the page's history is being undone or redone: objects then leave alone what comes back by itself.
    bool IsReplaying() const;

    // The texts and their document

    /// Whether the page was recognised, or a host has given it a text. A recognised one may be blank.
    bool HasTexts() const;
    /// Takes over the document's data if the page was made with newer ones than are loaded here.
    void EnsureEntireDocumentDataVersion();
    bool HasNoSynthesisEvent() const { return GetAttributes().synthesisEvent.event.IsEmpty(); }
    /// Whether a user should hear that the page was never deskewed.
    bool NeedsDeskewNotice() const;
    /// What a developer wants to know of the page.
    VObj::CUnicodeString GetInfoText() const;

    // The picture (BatchPageImage.cpp)

    /// Gives the page another picture, which can be undone unless `withoutUndo`: the history then ends here. The layout
    /// goes when it no longer fits.
    void ApplyImageChange(const CPreparedImageInfo& image, bool withoutUndo);
    /// The picture and all that the record says of it. A page without a picture gets it from its source image.
    CPreparedImageInfo PrepareImage();
    /// The same to be put back later: it lies in a temporary folder, "Image.NAME." and something unique, among the
    /// document's temporary files.
    CPreparedImageInfo KeepImage(VObj::CUnicodeStringView name);
    /// The picture as far as it is in memory; null otherwise.
    VObj::CPtr<CImageDocument> FindLoadedImage() const;
    /// The file that the page was made from: the document's copy, or where it is. Empty without one.
    VObj::CUnicodeString GetSourceImagePath() const;
    /// For errors that speak of that copy.
    CBatchPageErrorTranslator GetErrorTranslator() const;
    const IDocumentDebugOptions& GetDebugOptions() const { return GetOwner().GetDebugOptions(); }
    /// Brings the record's image format in line with the picture.
    void RefreshImageFormat();
    void SetSourceAuxData(const AuxInfo::IPageAuxData& auxData);
    void StorePreview(CPagePreview preview);
    void InvalidatePreview();

private:
    friend class CBatchPageBulkUpdate;

    using CRecord = std::shared_ptr<const CBatchPageAttributes>;
    enum class EUndo { None, Recorded };
    class CUndoEvent;
    struct CItemRules;

    /// What a commit does to the items, beside removing those whose flags are gone.
    struct CItemChanges {
        CBufferedPageItems replaced;
        /// Live objects that were changed in place.
        CPageDataTypes edited;
        /// Live objects that undo is bringing back by themselves.
        CPageDataTypes returning;
    };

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
    int32_t bulkUpdateCount = 0;
    /// Whether the layout has changed in a way that the record is yet to follow.
    bool isEditedSinceRead = false;
    bool isLockRequired = false;
    bool isRestoreDataOutdated = false;
    /// Whether the record was compared with the stored picture since the page was locked.
    bool isStoredImageKnown = false;
    /// Whether the stored texts were found to be those of the stored layout, as they stay.
    mutable bool areTextsKnown = false;
    /// Whether the loaded picture only stands in the place of the page's.
    bool isImagePlaceholder = false;

    /// An item that came in stored form stays a buffered object until somebody asks for it. The picture is its
    /// container.
    std::map<TDocumentPageDataType, VObj::CPtr<VObj::IObject>> loadedItems;
    /// Those that the storage does not have as the page has them, or should no longer have.
    CPageDataTypes modified;
    CPageDataTypes stored;
    /// Of live objects that nobody tells the page of, as it knows them.
    std::map<TDocumentPageDataType, VeskTools::CCRC32Context::Hash> checksums;
    const std::unique_ptr<CBatchPageObjectsTracer> tracer;

    IBatchPageOwner& GetOwner() const;
    void VerifyLockHeld(std::source_location where = std::source_location::current()) const {
        VObj::Verify(IsLockHeld(), u"The page isn't locked: IDocumentPages::LockAndUnlockPages comes first.", where);
    }
    void Commit(CBatchPageAttributes record, EUndo undo, CItemChanges itemChanges = {});
    void UpdatePersisted();

    // BatchPageItems.cpp
    static const CItemRules& RulesOf(TDocumentPageDataType type);
    /// Null unless the item is loaded as an object.
    VObj::IObject* FindLive(TDocumentPageDataType type) const;
    bool RecordsItself(TDocumentPageDataType type) const;
    VObj::CPtr<VObj::IObject> LoadItem(TDocumentPageDataType type);
    VObj::CPtr<VObj::IObject> ReadItem(TDocumentPageDataType type) const;
    bool NeedsCompletion(TDocumentPageDataType type, const CBufferedObject& item) const;
    bool HasTextsOfOtherLayout(ILayout& storedLayout) const;
    void CompleteItem(TDocumentPageDataType type, VObj::IObject& object) const;
    static VObj::CPtr<VObj::IObject> MakeEmptyItem(TDocumentPageDataType type, const CBatchPageAttributes& record);
    VObj::CPtr<VObj::IObject> MakeCopy(TDocumentPageDataType type);
    VObj::CPtr<CBufferedObject> FindItem(TDocumentPageDataType type) const;
    CPageDataTypes LoadNeededItems(CPageDataTypes edited);
    /// After edits in place, with what follows from them for the record.
    template <class Change>
    void CommitEdited(CPageDataTypes edited, Change&& change) {
        const CItemChanges itemChanges{.replaced = {}, .edited = LoadNeededItems(edited), .returning = {}};
        CBatchPageAttributes record = GetAttributes();
        std::forward<Change>(change)(record);
        Commit(std::move(record), EUndo::Recorded, itemChanges);
    }
    void FindEditsInPlace(CPageDataTypes types = CPageDataTypes::All());
    void RememberContent(TDocumentPageDataType type);
    void CheckNewItems(const CBufferedPageItems& newItems) const;
    void ReplaceItems(const CBatchPageAttributes& newRecord, const CItemChanges& itemChanges);
    void ReplaceItem(TDocumentPageDataType type, const VObj::CPtr<CBufferedObject>& item,
                     const CBatchPageAttributes& newRecord);
    void Unload() noexcept;

    // BatchPageStoring.cpp
    void StoreItems();
    void OnStored(CPageDataTypes types);
    bool HasRestoreData() const;
    bool IsInUse(TDocumentPageDataType type) const;

    // BatchPageUndo.cpp
    void AddUndoEvent(const CBatchPageAttributes& newRecord, const CItemChanges& itemChanges);
    VObj::CPtr<CBufferedObject> KeepItem(TDocumentPageDataType type) const;

    // BatchPageContent.cpp
    void OnTextChanged(bool stampLayoutChange, bool clearSynthesisHash) override;
    void OnDocumentDataUsed() override;
    void OnContentEdited(bool loadText, bool clearSynthesisHash) override;
    void UpdateRecognitionState();
    /// After the texts are gone. A stored layout follows when it is loaded.
    void ForgetRecognizedBlocks();

    // BatchPageImage.cpp
    CImageDocumentContainer* FindImageContainer() const;
    /// The page gets its picture before anybody knows the page.
    void BeginWithImage(const VObj::CPtr<CImageDocument>& document);
    void LoadImage();
    bool KeepsSourceImage() const;
    void CommitImage(CBatchPageAttributes record, const VObj::CPtr<CImageDocument>& document, EUndo undo,
                     CBufferedPageItems otherItems = {});
    /// Removes what the page's texts have of them, unless undo does.
    void EraseWords(const CErasedAreas& erased);
    void ForgetTextDocument();
    /// Puts the picture into a storage, or only what the record says of it when the storage has that picture already.
    void StoreImage(IBatchPageDataStorage& target);
    /// Takes over the picture of a process that was killed before it could tell the document of it.
    void FollowStoredImage();
    CPagePreview CreatePreview(const VObj::CSize& size);
};

/// Makes many changes to a page's content one, for undo too: what follows from them for its results is worked out once,
/// at the end.
class CBatchPageBulkUpdate {
public:
    explicit CBatchPageBulkUpdate(CBatchPage& changedPage);
    CBatchPageBulkUpdate(const CBatchPageBulkUpdate&) = delete;
    CBatchPageBulkUpdate& operator=(const CBatchPageBulkUpdate&) = delete;
    /// A failure is a warning.
    ~CBatchPageBulkUpdate();

    /// Ends it now.
    void Close();

private:
    VObj::CPtr<CBatchPage> page;
    CUndoStackGroup group;
};

}  // namespace Kavari
