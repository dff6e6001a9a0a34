/// The data of a page: how its items are loaded, replaced, changed and let go of.

#include "Document/DocumentSynthesis/BatchDocumentData.h"
#include "Document/Page/BatchPage.h"
#include "Document/Page/BatchPageObjectsTracer.h"
#include "Document/Page/OcrLanguagesStorage.h"
#include "Document/Page/TextVariantsSupplier.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Storage/BatchPageStorageAuxData.h"
#include "Foundation/Damage.h"
#include "Foundation/Tools/HashStream.h"
#include "Layout/LayoutSupport.h"
#include "Layout/Regions.h"
#include "Library/KavariOptions.h"

#include <Kavari/IImageDocumentContainer.h>
#include <Kavari/IPageObjects.h>
#include <Kavari/PropertySet.h>
#include <TextLayout/IDocumentGlobalData.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <set>
#include <span>
#include <string_view>

namespace Kavari {

using VObj::Verify;

namespace {

using Type = TDocumentPageDataType;

VeskTools::CCRC32Context::Hash ChecksumOf(const VObj::IObject& object) {
    VeskTools::CHashStream<VeskTools::CCRC32Context> stream;
    stream.Archive().Store(object);
    return stream.GetHash();
}

/// Null for an object that is live.
VObj::CPtr<CBufferedObject> AsBuffered(const VObj::CPtr<VObj::IObject>& item) {
    return VObj::As<CBufferedObject>(item);
}

template <class T>
VObj::CPtr<T> Cast(VObj::IObject& object) {
    auto* const cast = dynamic_cast<T*>(&object);
    Verify(cast != nullptr);
    return VObj::CPtr<T>(cast);
}

/// The versions of all that analysis and recognition find stand in the document's header.
VObj::CPtr<VObj::IObject> CreateStoredObject(Type type, const CBufferedObject& item) {
    const auto create = [&item] { return item.CreateObject(); };
    return LayoutDataTypes.Has(type) ? ReadOfKnownVersion(GetPageItem(type).stem, create) : create();
}

bool AreBarcodesProhibited() {
    return GetKavariOptions()->GetAttributes().Has(TKavariOptions::BarcodesProhibited);
}

/// So do the versions of a page's files. Storages refuse newer ones with errors of their own.
VObj::CPtr<CBufferedObject> ReadStoredItem(IBatchPageDataStorage& storage, Type type) {
    try {
        return storage.GetItemBuffered(type);
    } catch (const VObj::CCheckException& exception) {
        if (exception.Is(ERR_KV_PAGE_CREATED_BY_NEWER_PL_VERSION) || exception.Is(ERR_KV_BATCH_NOT_SUPPORTED)) {
            VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, GetPageItem(type).stem);
        }
        throw;
    }
}

/// Whether all the ids stand in the bytes, one behind the other.
bool HasAll(std::span<const uint8_t> bytes, const std::set<VObj::CGuid>& ids) {
    const auto textOf = [](std::span<const uint8_t> some) {
        return std::string_view(reinterpret_cast<const char*>(some.data()), some.size());
    };
    std::size_t place = 0;
    return std::ranges::all_of(ids, [&](const VObj::CGuid& id) {
        place = textOf(bytes).find(textOf(id.bytes), place);
        return place != std::string_view::npos;
    });
}

bool AreTextsForeign(ILayout& layout, const CBufferedObject& storedTexts) {
    std::set<VObj::CGuid> blocks;
    std::set<VObj::CGuid> recognized;
    for (const IBlock* const block : layout.GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags())) {
        const VObj::CGuid id = block->GetId().Guid();
        blocks.insert(id);
        if (block->GetType() == TBlockType::Text && block->IsRecognized()) {
            recognized.insert(id);
        }
    }
    // Texts are stored in the order of their ids, so as a rule they need not be loaded.
    if (HasAll(*storedTexts.GetData(), recognized)) {
        return false;
    }
    const auto texts = VObj::As<TextLayout::ITextStorage>(storedTexts.CreateObject());
    const auto hasText = [&](const VObj::CGuid& id) { return static_cast<bool>(texts->FindElement(id)); };
    const auto isForeign = [&](const auto& element) { return !blocks.contains(element->GetId()); };
    return !std::ranges::all_of(recognized, hasText) && std::ranges::any_of(texts->GetElements(), isForeign);
}

/// The history of a layout or a text that its page has let go of. It refuses edits, since nobody would ever see them.
class CAbandonedHistory final : public Undo::IUndoManager {
public:
    void AddEvent(VObj::CPtr<Undo::IUndoEvent>) override {
        VObj::GenerateInternalError(std::source_location::current(),
                                    u"The edit is lost: the page was unlocked since its content was asked for.");
    }
    void OnUndoableDetached() override {}
    Undo::IUndoEvent* GetLastEventInGroup() const override { return nullptr; }
    void BeginGroup() override {}
    void EndGroup() override {}
    bool IsUndoing() const override { return false; }
    bool IsRedoing() const override { return false; }
};

void Abandon(Undo::IUndoable& leaving) {
    leaving.ResetUndoManager();
    leaving.SetUndoManager(VObj::Make<CAbandonedHistory>().Get());
}

template <class Change>
void EditUnderLock(CBatchPage& page, Change&& change) {
    CBatchPagesLock lock(page);
    page.Edit(std::forward<Change>(change));
    lock.Release();
}

}  // namespace

/// What an object of a kind needs to be the page's. Most kinds need nothing.
struct CBatchPage::CItemRules {
    static void DoNothing(CBatchPage&, VObj::IObject&) {}

    /// Tells the object which page it belongs to, after anything was loaded into it.
    void (*adopt)(CBatchPage& page, VObj::IObject& object) = DoNothing;
    void (*join)(CBatchPage& page, VObj::IObject& object) = DoNothing;
    void (*leave)(CBatchPage& page, VObj::IObject& object) = DoNothing;
    /// Whether an undo manager hears of the object's changes from itself.
    bool recordsItself = false;
};

const CBatchPage::CItemRules& CBatchPage::RulesOf(Type type) {
    static constexpr CItemRules plain;
    static constexpr CItemRules layout{
        .join =
            [](CBatchPage& page, VObj::IObject& object) {
                const auto joining = Cast<ILayout>(object);
                page.tracer->TraceLayout(joining);
                joining->SetUndoManager(page.GetUndoManager());
            },
        .leave =
            [](CBatchPage& page, VObj::IObject& object) {
                page.tracer->TraceLayout(nullptr);
                Abandon(*Cast<ILayout>(object));
            },
        .recordsItself = true,
    };
    static constexpr CItemRules textStorage{
        .adopt =
            [](CBatchPage& page, VObj::IObject& object) {
                const auto data = page.GetOwner().GetDocumentData().GetGlobalData();
                Cast<TextLayout::ITextStorage>(object)->SetPage(page.GetAttributes().storedId, data->GetStyles());
            },
        .join =
            [](CBatchPage& page, VObj::IObject& object) {
                const auto joining = Cast<TextLayout::ITextStorage>(object);
                joining->SetVariantsSupplier(VObj::Make<CTextVariantsSupplier>(page));
                page.tracer->TraceTextStorage(joining);
                joining->SetUndoManager(page.GetUndoManager());
            },
        .leave =
            [](CBatchPage& page, VObj::IObject& object) {
                const auto leaving = Cast<TextLayout::ITextStorage>(object);
                page.tracer->TraceTextStorage(nullptr);
                leaving->SetVariantsSupplier(nullptr);
                Abandon(*leaving);
            },
        .recordsItself = true,
    };
    static constexpr CItemRules pageStructure{
        .adopt =
            [](CBatchPage& page, VObj::IObject& object) {
                Cast<TextLayout::IPageStructure>(object)->SetPage(page.GetAttributes().storedId);
            },
        .join =
            [](CBatchPage& page, VObj::IObject& object) {
                const auto joining = Cast<TextLayout::IPageStructure>(object);
                joining->Bind(page.GetTextStorage(), page.GetOwner().GetDocumentData().GetGlobalData());
                page.tracer->TracePageStructure(joining);
            },
        .leave =
            [](CBatchPage& page, VObj::IObject& object) {
                page.tracer->TracePageStructure(nullptr);
                Cast<TextLayout::IPageStructure>(object)->Detach();
            },
    };
    switch (type) {
        case Type::Layout:
            return layout;
        case Type::TextStorage:
            return textStorage;
        case Type::PageStructure:
            return pageStructure;
        default:
            return plain;
    }
}

// Loading

VObj::IObject* CBatchPage::FindLive(Type type) const {
    const auto loaded = loadedItems.find(type);
    return loaded != loadedItems.end() && !AsBuffered(loaded->second) ? loaded->second.Get() : nullptr;
}

/// Then the page's history need not know the item's content, only whether the page has it.
bool CBatchPage::RecordsItself(Type type) const {
    return GetUndoManager() != nullptr && RulesOf(type).recordsItself && FindLive(type) != nullptr;
}

VObj::CPtr<VObj::IObject> CBatchPage::LoadItem(Type type) {
    const CPageItem& item = GetObjectItem(type);
    VerifyLockHeld();
    if (LayoutDataTypes.Has(type) && FindLive(type) == nullptr) {
        FollowStoredImage();  // which may load it
    }
    if (VObj::IObject* const live = FindLive(type)) {
        return VObj::CPtr<VObj::IObject>(live);
    }
    if (!VObj::IsRegisteredClassName(item.className)) {
        RaiseUnavailable(u"class " + VObj::CUnicodeString(item.className));
    }
    if (type == Type::TextStorage || type == Type::PageStructure) {
        EnsureEntireDocumentDataVersion();
    } else if (type == Type::Layout && !current->picture.format) {
        GetImageDocument();  // tells it
    }
    VObj::CPtr<VObj::IObject> object = ReadItem(type);
    if (!object) {
        object = MakeEmptyItem(type, GetAttributes());
    }
    RulesOf(type).adopt(*this, *object);
    RulesOf(type).join(*this, *object);
    loadedItems.insert_or_assign(type, object);
    RememberContent(type);
    return object;
}

/// A new object with the item's content, as pages are to see it. Null without one, and for one that is lost.
VObj::CPtr<VObj::IObject> CBatchPage::ReadItem(Type type) const {
    const CPageItem& item = GetObjectItem(type);
    VObj::CPtr<VObj::IObject> object;
    ReadUnlessDamaged([&] {
        if (const VObj::CPtr<CBufferedObject> found = FindItem(type)) {
            if (found->GetClassName() != item.className) {
                VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, item.stem);
            }
            object = CreateStoredObject(type, *found);
        }
    });
    if (object && FindLive(type) == nullptr) {
        CompleteItem(type, *object);
    }
    return object;
}

/// Whether the stored item is not what the page has to see.
bool CBatchPage::NeedsCompletion(Type type, const CBufferedObject& item) const {
    const CPageFlags flags = current->flags;
    if (FindLive(type) != nullptr) {
        return false;
    }
    if (type != Type::Layout) {
        return type == Type::TextStorage && flags.Has(TPageFlag::ResetText);
    }
    if (flags.Has(TPageFlag::EmptyLayout) || !flags.Has(TPageFlag::HasTextStorage) || AreBarcodesProhibited()) {
        return true;
    }
    bool areTextsForeign = false;
    if (!areTextsKnown && !loadedItems.contains(type)) {
        VObj::Swallow<VObj::CException>([&] {  // whoever wants what is damaged hears of it
            areTextsForeign = HasTextsOfOtherLayout(*Cast<ILayout>(*CreateStoredObject(type, item)));
        });
    }
    return areTextsForeign;
}

/// Does what was left to be done when the item would be loaded.
void CBatchPage::CompleteItem(Type type, VObj::IObject& object) const {
    if (type == Type::TextStorage && current->flags.Has(TPageFlag::ResetText)) {
        Cast<TextLayout::ITextStorage>(object)->ResetFormatting();
    }
    if (type != Type::Layout) {
        return;
    }
    const auto layout = Cast<ILayout>(object);
    const bool hasTexts = current->flags.Has(TPageFlag::HasTextStorage) && !HasTextsOfOtherLayout(*layout);
    if (AreBarcodesProhibited()) {
        CLayoutSupport support;
        const auto barcodes = GetBlockSearchFlags().Add(TBlockSearchFlags::Barcode);
        for (IBlock* const barcode : layout->GetRootContainer().FindBlocks(barcodes)) {
            support.ConvertBlock(*barcode, TBlockType::RasterPicture);
        }
    }
    if (current->flags.Has(TPageFlag::EmptyLayout)) {
        layout->GetRootContainer().DeleteAll();
    }
    if (!hasTexts) {
        ResetLayoutRecognition(*layout);
    }
}

/// A lost power supply may take the newest layout or the newest texts, and older versions stored one after the other.
/// Then there are blocks that seem to be recognised, but have no texts, and texts of blocks that are not there.
bool CBatchPage::HasTextsOfOtherLayout(ILayout& storedLayout) const {
    if (areTextsKnown || !current->flags.Has(TPageFlag::HasTextStorage) || loadedItems.contains(Type::Layout) ||
        loadedItems.contains(Type::TextStorage)) {
        return false;
    }
    bool areForeign = false;
    VObj::Swallow<VObj::CException>([&] {  // whoever wants what is damaged hears of it
        const VObj::CPtr<CBufferedObject> texts = GetDataStorage().GetItemBuffered(Type::TextStorage);
        areForeign = !texts || AreTextsForeign(storedLayout, *texts);
    });
    areTextsKnown = !areForeign;
    return areForeign;
}

/// The item of a page that has none. An empty layout covers the whole picture.
VObj::CPtr<VObj::IObject> CBatchPage::MakeEmptyItem(Type type, const CBatchPageAttributes& record) {
    VObj::CPtr<VObj::IObject> object = VObj::DoCreateObject(GetObjectItem(type).className);
    if (type == Type::Layout) {
        const VObj::CSize size = record.picture.format ? record.picture.format->size : VObj::CSize();
        Verify(size.width > 0 && size.height > 0);
        const auto whole = CreateRegion();
        whole->SetRect({0, 0, size.width, size.height});
        Cast<ILayout>(*object)->GetRootContainer().SetRegionObject(*whole);
    }
    return object;
}

/// The item as it is in memory, or else in the storage. Null without one, whose object may have been looked at, and for
/// one that is lost.
VObj::CPtr<CBufferedObject> CBatchPage::FindItem(Type type) const {
    if (!current->flags.Has(*GetPageItem(type).flag)) {
        return nullptr;
    }
    const auto loaded = loadedItems.find(type);
    if (loaded != loadedItems.end()) {
        const VObj::CPtr<CBufferedObject> buffered = AsBuffered(loaded->second);
        return buffered ? buffered : VObj::Make<CBufferedObject>(loaded->second.Get());
    }
    VObj::CPtr<CBufferedObject> item;
    ReadUnlessDamaged([&] {
        item = ReadStoredItem(GetDataStorage(), type);
        if (!item) {
            VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, GetPageItem(type).stem);
        }
    });
    return item;
}

VObj::CPtr<VObj::IObject> CBatchPage::MakeCopy(Type type) {
    GetObjectItem(type);
    FindEditsInPlace({type});
    return ReadItem(type);
}

VObj::CPtr<CBufferedObject> CBatchPage::GetItemBuffered(Type type) {
    GetObjectItem(type);
    FindEditsInPlace({type});
    const VObj::CPtr<CBufferedObject> item = FindItem(type);
    if (!item || !NeedsCompletion(type, *item)) {
        return item;
    }
    const VObj::CPtr<VObj::IObject> object = ReadItem(type);
    return object ? VObj::Make<CBufferedObject>(object.Get()) : nullptr;
}

VObj::CPtr<ILayout> CBatchPage::GetLayout() {
    return GetItem<ILayout>(Type::Layout);
}

VObj::CPtr<TextLayout::ITextStorage> CBatchPage::GetTextStorage() {
    return GetItem<TextLayout::ITextStorage>(Type::TextStorage);
}

VObj::CPtr<TextLayout::ITextVariantsStorage> CBatchPage::GetTextVariantsStorage() {
    return GetItem<TextLayout::ITextVariantsStorage>(Type::TextVariantsStorage);
}

VObj::CPtr<TextLayout::IPageStructure> CBatchPage::GetPageStructure() {
    return GetItem<TextLayout::IPageStructure>(Type::PageStructure);
}

VObj::CPtr<IPageObjects> CBatchPage::GetPageObjects() {
    return GetItem<IPageObjects>(Type::PageObjects);
}

VObj::CPtr<IPropertySet> CBatchPage::GetShellData() {
    return GetItem<IPropertySet>(Type::ShellData);
}

VObj::CArray<VObj::CUnicodeString> CBatchPage::GetOcrLanguageNames() const {
    const auto languages = VObj::As<COcrLanguagesStorage>(ReadItem(Type::OcrLanguagesStorage));
    return languages ? VObj::CArray<VObj::CUnicodeString>(languages->GetNames().begin(), languages->GetNames().end())
                     : VObj::CArray<VObj::CUnicodeString>();
}

void CBatchPage::SetUndoManager(Undo::IUndoManager* manager) {
    Verify(manager == nullptr || (IsLockHeld() && GetUndoManager() == nullptr));
    if (manager != nullptr) {
        for (const Type type : {Type::Layout, Type::TextStorage, Type::PageStructure, Type::LayoutProperties}) {
            LoadItem(type);
        }
    }
    IDocumentPage::SetUndoManager(manager);
    for (const auto& [type, item] : loadedItems) {
        if (RulesOf(type).recordsItself && !AsBuffered(item)) {
            Cast<Undo::IUndoable>(*item)->SetUndoManager(manager);
        }
    }
}

// Changes

void CBatchPage::MarkItemChanged(Type type) {
    Verify(IsLockHeld() && FindLive(type) != nullptr);
    if (IsReplaying()) {
        modified.Set(type, current->flags.Has(*GetPageItem(type).flag) || stored.Has(type));
        UpdatePersisted();
        return;
    }
    CommitEdited({type}, [](auto&&) {});
}

/// Kinds that the page has not had so far bring along those that they need, if only empty. The first texts bring the
/// layout in any case: the stored one may still call blocks recognised whose texts were deleted.
CPageDataTypes CBatchPage::LoadNeededItems(CPageDataTypes edited) {
    CPageDataTypes missing = WithNeeded(edited) - PageDataTypesOf(current->flags);
    if (missing.Has(Type::TextStorage)) {
        missing.Add(Type::Layout);
    }
    (missing - edited).ForEach([this](Type type) { LoadItem(type); });
    return edited | missing;
}

void CBatchPage::SetItem(Type type, const VObj::IObject* object) {
    SetItems({{type, VObj::Make<CBufferedObject>(object)}});
}

void CBatchPage::SetItems(const CBufferedPageItems& items) {
    VerifyLockHeld();
    FindEditsInPlace();
    // As in `LoadNeededItems`: synthesis, too, may bring the first texts.
    const auto texts = items.find(Type::TextStorage);
    const bool needsLayout = texts != items.end() && texts->second && texts->second->HasObject() &&
                             !items.contains(Type::Layout) && current->flags.Has(TPageFlag::HasLayout) &&
                             !current->flags.Has(TPageFlag::HasTextStorage);
    if (needsLayout) {
        LoadItem(Type::Layout);
    }
    Commit(GetAttributes(), EUndo::Recorded,
           {.replaced = items, .edited = CPageDataTypes().Set(Type::Layout, needsLayout), .returning = {}});
}

/// Hosts change them in place without a word, as they do other readings of the texts.
void CBatchPage::FindEditsInPlace(CPageDataTypes types) {
    const CPageDataTypes present = PageDataTypesOf(current->flags);
    CPageDataTypes changed;
    for (const auto& [type, checksum] : checksums) {
        const bool isOfUse = (present | CPageDataTypes{type}).Includes(WithNeeded({type}));
        changed.Set(type, types.Has(type) && isOfUse && !(modified & present).Has(type) &&
                              ChecksumOf(*FindLive(type)) != checksum);
    }
    if (!changed.IsEmpty()) {
        Commit(GetAttributes(), EUndo::None, {.replaced = {}, .edited = changed, .returning = {}});
    }
}

/// The live object is as the page knows it.
void CBatchPage::RememberContent(Type type) {
    const VObj::IObject* const live = FindLive(type);
    if (live != nullptr && (type == Type::ShellData || type == Type::TextVariantsStorage)) {
        checksums[type] = ChecksumOf(*live);
    }
}

void CBatchPage::SetBufferedData(const CBufferedPageItems& items) {
    Verify(IsLockHeld() &&
           std::ranges::all_of(items, [](const auto& entry) { return LayoutDataTypes.Has(entry.first); }));
    CBatchPageBulkUpdate update(*this);
    CBatchPageAttributes record = GetAttributes();
    record.ResetResults(true);
    record.documentDataVersion = GetOwner().GetDocumentData().GetGlobalDataVersion();
    Commit(std::move(record), EUndo::Recorded, {.replaced = items, .edited = {}, .returning = {}});
    update.Close();
}

void CBatchPage::SetAuxData(VObj::CPtr<CBufferedObject> documentPart, VObj::CPtr<CBufferedObject> pagePart) {
    VerifyLockHeld();
    const auto auxData = VObj::Make<CBatchPageStorageAuxData>();
    auxData->SetAuxData(std::move(documentPart), std::move(pagePart));
    Commit(GetAttributes(), EUndo::None,
           {.replaced = {{Type::AuxData, VObj::Make<CBufferedObject>(auxData.Get())}}, .edited = {}, .returning = {}});
}

void CBatchPage::DeleteLayout() {
    EditUnderLock(*this, [](CBatchPageAttributes& record) { record.ResetResults(true); });
}

void CBatchPage::DeleteText() {
    CBatchPagesLock lock(*this);
    CBatchPageBulkUpdate update(*this);
    Edit([](CBatchPageAttributes& record) { record.ResetResults(false); });
    ForgetRecognizedBlocks();
    update.Close();
    lock.Release();
}

void CBatchPage::DeletePageStructure(bool resetText) {
    CBatchPagesLock lock(*this);
    CBufferedPageItems items{{Type::PageStructure, nullptr}, {Type::DocumentSynthesisData, nullptr}};
    CBatchPageAttributes record = GetAttributes();
    record.synthesisEvent = {};
    if (resetText && record.flags.Has(TPageFlag::HasTextStorage)) {
        if (const VObj::IObject* const live = FindLive(Type::TextStorage)) {
            const VObj::CPtr<VObj::IObject> plain = VObj::DuplicateObject(*live);
            Cast<TextLayout::ITextStorage>(*plain)->ResetFormatting();
            items[Type::TextStorage] = VObj::Make<CBufferedObject>(plain.Get());
        } else {
            record.flags.Add(TPageFlag::ResetText);
        }
    }
    Commit(std::move(record), EUndo::Recorded, {.replaced = std::move(items), .edited = {}, .returning = {}});
    lock.Release();
}

/// Before anything changes: an object must be of its kind's class, or it could not be told from the right one once it
/// is stored, and must be sound where it goes into one that is in use.
void CBatchPage::CheckNewItems(const CBufferedPageItems& newItems) const {
    for (const auto& [type, item] : newItems) {
        const CPageItem& kind = GetObjectItem(type);
        if (item && item->HasObject()) {
            Verify(item->GetClassName() == kind.className);
            if (FindLive(type) != nullptr) {
                item->CreateObject();
            }
        }
    }
}

/// Brings the items in line with a new record, which says which the page has.
void CBatchPage::ReplaceItems(const CBatchPageAttributes& newRecord, const CItemChanges& itemChanges) {
    if (!IsLockHeld()) {
        stored = PageDataTypesOf(newRecord.flags);
        return;
    }
    const CBatchPageObjectsTracer::CSuspension suspension(*tracer);
    const CPageDataTypes before = PageDataTypesOf(current->flags);
    const CPageDataTypes after = PageDataTypesOf(newRecord.flags);
    (before - after).ForEach([&](Type type) {
        ReplaceItem(type, nullptr, newRecord);
        modified.Set(type, stored.Has(type));
    });
    CPageDataTypes changed = itemChanges.edited | itemChanges.returning;
    for (const auto& [type, item] : itemChanges.replaced) {
        if (after.Has(type)) {
            ReplaceItem(type, item, newRecord);
            changed.Add(type);
        }
    }
    modified = modified | (changed & after);
    // Whoever names an item without giving it has put it into the storage.
    (after - before - changed).ForEach([&](Type type) {
        if (FindLive(type) != nullptr) {
            ReplaceItem(type, GetDataStorage().GetItemBuffered(type), newRecord);
        }
        stored.Add(type);
        modified.Remove(type);
    });
}

/// An object that is in use stays and gets the new content, or is empty without it. While undo is at work it may get
/// that by itself.
void CBatchPage::ReplaceItem(Type type, const VObj::CPtr<CBufferedObject>& item,
                             const CBatchPageAttributes& newRecord) {
    VObj::IObject* const live = FindLive(type);
    if (live == nullptr || type == Type::Image) {
        if (item) {
            loadedItems.insert_or_assign(type, item);
        } else {
            loadedItems.erase(type);
        }
        return;
    }
    if (RecordsItself(type) && IsReplaying()) {
        return;
    }
    const VObj::CPtr<VObj::IObject> kept(live);
    const auto content = item ? item : VObj::Make<CBufferedObject>(MakeEmptyItem(type, newRecord).Get());
    if (!content->IsEqual(*VObj::Make<CBufferedObject>(live))) {
        content->LoadObject(*live);
    }
    RulesOf(type).adopt(*this, *live);
    RememberContent(type);
}

/// The objects live on with whoever has them.
void CBatchPage::Unload() noexcept {
    isStoredImageKnown = false;
    isImagePlaceholder = false;
    checksums.clear();
    // What was made on top of another item comes after it.
    while (!loadedItems.empty()) {
        const auto last = std::prev(loadedItems.end());
        const auto [type, item] = *last;
        loadedItems.erase(last);
        if (!AsBuffered(item)) {
            VObj::WarnAndContinue([&, &leaving = item, kind = type] { RulesOf(kind).leave(*this, *leaving); });
        }
    }
}

}  // namespace Kavari
