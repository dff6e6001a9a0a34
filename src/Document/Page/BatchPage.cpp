#include "Document/Page/BatchPage.h"

#include "Document/Batch/BatchLocks.h"
#include "Document/Batch/BatchSourceImages.h"
#include "Document/Image/PreviewCache.h"
#include "Document/Page/BatchPageObjectsTracer.h"
#include "Document/Page/PageCreateData.h"
#include "Document/Page/PageImageInfo.h"
#include "Document/Page/PageViews.h"
#include "Document/Records/PageImage.h"
#include "Foundation/Interfaces/UndoGroup.h"

#include <Kavari/IDocument.h>

namespace Kavari {

using VObj::Verify;

/// What listeners hear of items that were replaced or removed.
static CPageChanges ChangesOf(CPageDataTypes items) {
    using Type = TDocumentPageDataType;
    CPageChanges changes;
    if (items.Has(Type::Layout)) {
        changes.Add(TDocumentPageChange::Content);
    }
    if (items.Has(Type::TextStorage)) {
        changes.Add(TDocumentPageChange::Text).Add(TDocumentPageChange::Statistics);
    }
    if (items.Intersects({Type::PageStructure, Type::DocumentSynthesisData})) {
        changes.Add(TDocumentPageChange::DocumentData);
    }
    return changes;
}

// Making pages

CBatchPage::CBatchPage(IBatchPageOwner& pageOwner, const CBatchPageAttributes& record,
                       VObj::CPtr<IBatchPageDataStorage> pageStorage)
    : owner(&pageOwner),
      storage(std::move(pageStorage)),
      current(std::make_shared<const CBatchPageAttributes>(record)),
      persisted(current),
      stored(PageDataTypesOf(record.flags)),
      tracer(std::make_unique<CBatchPageObjectsTracer>(static_cast<IBatchPageContentChangesNotify&>(*this))) {
    Verify(record.AreFlagsConsistent());
}

CBatchPage::~CBatchPage() {
    VObj::WarnAndContinue([this] { ResetUndoManager(); });
    Unload();
}

VObj::CPtr<CBatchPage> CBatchPage::CreateNew(IBatchPageOwner& pageOwner, CPageId id, const CPageCreateData& data,
                                             VObj::CPtr<IBatchPageDataStorage> pageStorage, CPageDataTypes items) {
    const CPreparedImageInfo& image = data.preparedImage;
    CBatchPageAttributes record(id);
    const bool hasImage = !image.imageDocument->IsEmpty();
    record.flags = PageFlagsOf(items).Set(TPageFlag::HasImage, hasImage);
    record.guid = data.sourceGroupId;
    record.createEvent = {.creationKind = data.creationKind,
                          .sourceFilePath = data.sourceName,
                          .sourceFileIndex = data.indexInSource,
                          .sourceImageParams = data.sourceImageParams,
                          .textLayerType = image.textLayerType,
                          .event = pageOwner.GetLocks().MakeEvent(),
                          .storageMode = data.storageMode};
    record.createEvent = data.createEvent.value_or(record.createEvent);
    record.sourceImage = data.sourceImage;
    record.picture = image.facts;
    auto page = VObj::Make<CBatchPage>(pageOwner, record, std::move(pageStorage));
    page->isRestoreDataOutdated = true;
    if (hasImage) {
        page->BeginWithImage(image.imageDocument);
    }
    return page;
}

VObj::CPtr<CBatchPage> CBatchPage::CreateFromAttributes(IBatchPageOwner& pageOwner, const CBatchPageAttributes& record,
                                                        VObj::CPtr<IBatchPageDataStorage> pageStorage,
                                                        CPageDataTypes items) {
    CBatchPageAttributes copy = record;
    copy.synthesisEvent.hash = {};
    copy.flags = (record.flags - PageFlagsOf(CPageDataTypes::All())) | PageFlagsOf(items);
    auto page = VObj::Make<CBatchPage>(pageOwner, copy, std::move(pageStorage));
    page->isRestoreDataOutdated = true;
    return page;
}

VObj::CPtr<CBatchPage> CBatchPage::CreateFromStorage(IBatchPageOwner& pageOwner, CPageId id,
                                                     VObj::CPtr<IBatchPageDataStorage> pageStorage,
                                                     CPageDataTypes items) {
    CBatchPageAttributes record(id);
    if (items.Has(TDocumentPageDataType::Restore)) {
        static_cast<CBatchPageAttributesBase&>(record) = pageStorage->LoadRestoreAttributes();
    } else if (items.Has(TDocumentPageDataType::Image)) {
        FollowStoredPicture(record, *pageStorage);
    }
    return CreateFromAttributes(pageOwner, record, std::move(pageStorage), WithoutUseless(items));
}

void CBatchPage::FollowStoredPicture(CBatchPageAttributesBase& record, IBatchPageDataStorage& pageStorage) {
    VObj::WarnAndContinue([&] {
        if (const auto description = pageStorage.LoadImageDescription()) {
            description->ApplyTo(record);
        }
    });
}

// What hosts see

/// A deleted page has none.
IBatchPageOwner& CBatchPage::GetOwner() const {
    Verify(owner != nullptr, u"The page was deleted, or its document was closed.");
    return *owner;
}

IDocument& CBatchPage::GetDocument() const {
    return GetOwner().GetDocument();
}

int32_t CBatchPage::GetIndex() const {
    IBatchPageOwner& pages = GetOwner();
    if (cachedIndex == 0) {
        cachedIndex = pages.GetPageNumberById(GetId());
    }
    return cachedIndex;
}

bool CBatchPage::IsLocked() const {
    return owner != nullptr && owner->GetLocks().IsLocked(GetId());
}

CBatchEvent CBatchPage::GetLockRecord() const {
    return GetOwner().GetLocks().GetLockRecord(GetId());
}

VObj::CPtr<IDocumentPageEvent> CBatchPage::GetLockInfo() {
    return VObj::Make<CBatchPageLockInfo>(*this);
}

VObj::CPtr<ICreatePageEvent> CBatchPage::GetCreateEvent() {
    return VObj::Make<CBatchPageCreateEventImpl>(GetAttributes().createEvent);
}

VObj::CPtr<IDocumentPageEvent> CBatchPage::GetImageChangeEvent() {
    return VObj::Make<CBatchPageEventImpl>(*this, [](const auto& record) { return record.imageChangeEvent; });
}

VObj::CPtr<IDocumentPageEvent> CBatchPage::GetEditEvent() {
    return VObj::Make<CBatchPageEventImpl>(*this, [](const auto& record) { return record.editEvent; });
}

VObj::CPtr<IRecognizePageEvent> CBatchPage::GetRecognizeEvent() {
    return VObj::Make<CRecognizePageEventImpl>(*this);
}

VObj::CPtr<IDocumentPageEvent> CBatchPage::GetLayoutChangeEvent() {
    return VObj::Make<CBatchPageEventImpl>(*this, [](const auto& record) { return record.layoutChangeEvent; });
}

VObj::CPtr<IDocumentPageEvent> CBatchPage::GetSynthesisEvent() {
    return VObj::Make<CBatchPageEventImpl>(*this, [](const auto& record) { return record.synthesisEvent.event; });
}

VObj::CPtr<IDocumentPageEvent> CBatchPage::GetExportEvent() {
    return VObj::Make<CBatchPageEventImpl>(*this, [](const auto& record) { return record.exportEvent; });
}

VObj::CPtr<IDocumentPageEvent> CBatchPage::GetMarkEvent() {
    return VObj::Make<CBatchPageEventImpl>(*this, [](const auto& record) { return record.markEvent; });
}

void CBatchPage::RemoveError(int32_t index) {
    constexpr int32_t all = -1;
    Edit([index](CBatchPageAttributes& record) {
        if (index == all) {
            record.errors.clear();
        } else {
            Verify(index >= 0 && index < std::ssize(record.errors));
            record.errors.erase(record.errors.begin() + index);
        }
    });
}

VObj::CPtr<IDocumentPageWarnings> CBatchPage::GetWarnings() {
    return VObj::Make<CBatchPageWarningsImpl>(*this);
}

void CBatchPage::SetLabel(VObj::CUnicodeStringView label) {
    EditWithoutUndo([&](CBatchPageAttributes& record) { record.label = label; });
}

VObj::COptional<bool> CBatchPage::GetImageContentFlag() const {
    const auto& content = GetAttributes().picture.content;
    return content ? VObj::COptional<bool>(content->form == TImageContentForm::Photo) : std::nullopt;
}

bool CBatchPage::HasSourceImage() const {
    const CBatchPageSourceImageRef& image = GetAttributes().sourceImage;
    return !image.IsEmpty() && GetOwner().GetSourceImages().IsReference(image.id);
}

VObj::CPtr<IDocumentPageImageInfo> CBatchPage::GetImageInfo() {
    return VObj::Make<CDocumentPageImageInfoImpl>(*this);
}

// The record

void CBatchPage::SetAttributes(CBatchPageAttributes record) {
    Verify(IsLockHeld() || !isLockRequired);
    Commit(std::move(record), EUndo::Recorded);
}

void CBatchPage::SetAttributesUnlocked(const CBatchPageAttributes& record) {
    Verify(!IsLockHeld());
    Commit(record, EUndo::None);
}

void CBatchPage::SetIdAndDataId(CPageId id, CStoredPageId storedId) {
    Verify(!IsLockHeld());
    GetOwner().GetPreviews().Remove(GetId());  // another page may get the old id
    CBatchPageAttributes record = GetAttributes();
    record.pageId = id;
    record.storedId = storedId;
    current = std::make_shared<const CBatchPageAttributes>(std::move(record));
    persisted = current;
}

void CBatchPage::ClearErrors() {
    Edit([](CBatchPageAttributes& record) {
        record.errors.clear();
        record.warnings.clear();
    });
}

void CBatchPage::SetMarkEvent(bool isMarked) {
    Edit([&](CBatchPageAttributes& record) {
        record.markEvent = isMarked ? GetOwner().GetLocks().MakeEvent() : CBatchEvent();
    });
}

void CBatchPage::SetExportEvent(bool isExported) {
    EditWithoutUndo([&](CBatchPageAttributes& record) {
        record.exportEvent = isExported ? GetOwner().GetLocks().MakeEvent() : CBatchEvent();
    });
}

void CBatchPage::SetSourceImageRef(CBatchPageSourceImageRef reference) {
    Edit([&](CBatchPageAttributes& record) { record.sourceImage = std::move(reference); });
}

/// The one place where the record changes, and with it the items. One that is given as null, or holds nothing, goes.
void CBatchPage::Commit(CBatchPageAttributes record, EUndo undo, CItemChanges itemChanges) {
    CheckNewItems(itemChanges.replaced);
    CPageDataTypes changed = itemChanges.edited;
    for (const auto& [type, item] : itemChanges.replaced) {
        record.flags.Set(*GetPageItem(type).flag, item && item->HasObject());
        changed.Add(type);
    }
    record.flags = record.flags | PageFlagsOf(itemChanges.edited);
    // What was still to be done to the old item does not concern the new one.
    if (changed.Has(TDocumentPageDataType::Layout)) {
        record.flags.Remove(TPageFlag::EmptyLayout);
    }
    if (changed.Has(TDocumentPageDataType::TextStorage)) {
        record.flags.Remove(TPageFlag::ResetText);
    }
    const CPageDataTypes before = PageDataTypesOf(current->flags);
    const bool isItemChanged = !itemChanges.returning.IsEmpty() || !modified.Includes(itemChanges.edited) ||
                               std::ranges::any_of(itemChanges.replaced, [&](const auto& entry) {
                                   return before.Has(entry.first) || (entry.second && entry.second->HasObject());
                               });
    if (!isItemChanged && record == *current) {
        return;
    }
    Verify(owner != nullptr && record.AreFlagsConsistent());
    const CUndoStackGroup group(*this);
    if (undo == EUndo::Recorded && GetUndoManager() != nullptr) {
        AddUndoEvent(record, itemChanges);
    }
    const CPageDataTypes after = PageDataTypesOf(record.flags);
    CPageChanges kinds = ChangesOf((changed & (before | after)) | (before - after) | (after - before));
    kinds.Add(TDocumentPageChange::Attributes);
    if (record.errors != current->errors || record.warnings != current->warnings) {
        kinds.Add(TDocumentPageChange::Messages);
    }
    if (record.imageChangeEvent != current->imageChangeEvent || record.picture.history != current->picture.history) {
        owner->GetPreviews().Remove(GetId());
        kinds.Add(TDocumentPageChange::Preview);
    }
    const CBatchPageAttributesBase& base = record;
    isRestoreDataOutdated = isRestoreDataOutdated || (IsLockHeld() && base != *current);
    auto next = std::make_shared<const CBatchPageAttributes>(std::move(record));
    ReplaceItems(*next, itemChanges);
    if (IsLockHeld() && next->flags.Has(TPageFlag::HasImage) &&
        CPageImageDescription::Of(*next) != CPageImageDescription::Of(*current)) {
        modified.Add(TDocumentPageDataType::Image);  // it is stored with what is said of it
    }
    current = std::move(next);
    UpdatePersisted();
    NotifyChanged(kinds);
}

/// What describes an item that has changed in memory alone stays as it was.
void CBatchPage::UpdatePersisted() {
    if (modified.IsEmpty()) {
        persisted = current;
        return;
    }
    using Type = TDocumentPageDataType;
    CBatchPageAttributes record = *current;
    record.flags = (record.flags - PageFlagsOf(CPageDataTypes::All())) | PageFlagsOf(stored);
    const auto keepFlag = [&](Type type, TPageFlag flag) {
        record.flags.Set(flag, (modified.Has(type) ? *persisted : *current).flags.Has(flag));
    };
    keepFlag(Type::Layout, TPageFlag::EmptyLayout);
    keepFlag(Type::TextStorage, TPageFlag::ResetText);
    const auto keep = [&](auto... fields) { ((record.*fields = (*persisted).*fields), ...); };
    using Record = CBatchPageAttributes;
    if (modified.Has(Type::Image)) {
        keep(&Record::imageChangeEvent, &Record::sourceImage);
        record.picture.format = persisted->picture.format;
        record.picture.history = persisted->picture.history;
        record.picture.auxData = persisted->picture.auxData;
    }
    if (modified.Has(Type::Layout)) {
        keep(&Record::editEvent);
    }
    if (modified.Intersects({Type::TextStorage, Type::PageStructure, Type::DocumentSynthesisData})) {
        keep(&Record::recognitionEvent, &Record::synthesisEvent, &Record::documentDataVersion, &Record::charCount,
             &Record::suspiciousCharCount);
    }
    persisted = std::make_shared<const CBatchPageAttributes>(std::move(record));
}

// For the collection

void CBatchPage::AddLock() {
    Verify(owner != nullptr);
    if (++lockCount == 1) {
        NotifyChanged({TDocumentPageChange::Lock});
    }
}

void CBatchPage::ReleaseLock(int32_t count) {
    Verify(IsLockHeld() && count >= 1 && count <= lockCount);
    if (count < lockCount) {
        lockCount -= count;
        return;
    }
    lockCount = 1;
    ResetUndoManager();
    Save();
    GetOwner().ReleasePageSession(GetId());
    Unload();
    lockCount = 0;
    NotifyChanged({TDocumentPageChange::Lock});
}

void CBatchPage::DropLocks() {
    lockCount = 0;
    VObj::WarnAndContinue([this] { ResetUndoManager(); });
    const bool hasLosses = !std::exchange(modified, {}).IsEmpty();
    Unload();
    if (hasLosses) {
        current = persisted;
        VObj::WarnAndContinue(
            [] { VObj::GenerateCheck(ERR_KV_GENERIC_TEXT_ERROR, u"Changes of a page could not be saved."); });
    }
}

void CBatchPage::Detach() {
    if (owner == nullptr) {
        return;
    }
    Verify(lockCount == 0);
    InvalidatePreview();
    owner = nullptr;
}

void CBatchPage::NotifyChanged(CPageChanges kinds) {
    IBatchPageOwner& pages = GetOwner();
    if (kinds.Has(TDocumentPageChange::Number)) {
        cachedIndex = 0;
    }
    changes = changes | kinds;
    pages.OnPageChanged(*this, kinds);
}

}  // namespace Kavari
