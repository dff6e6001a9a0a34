/// The data of a page: how its items are loaded, replaced and stored.

#include "Document/Page/BatchPage.h"

#include "Document/Page/BatchPageStorageAuxData.h"
#include "Document/Pages/PageLocks.h"
#include "Foundation/Tools/HashStream.h"

#include <Kavari/IDocumentDebugOptions.h>
#include <Kavari/PropertySet.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using VObj::Verify;

namespace {

VeskTools::CCRC32Context::Hash ChecksumOf(const VObj::IObject& object) {
    VeskTools::CHashStream<VeskTools::CCRC32Context> stream;
    stream.Archive().Store(object);
    return stream.GetHash();
}

/// Null for an object that is live.
VObj::CPtr<CBufferedObject> AsBuffered(const VObj::CPtr<VObj::IObject>& item) {
    return VObj::As<CBufferedObject>(item);
}

/// Images and restore data are not given out as objects.
const CPageItem& GetObjectItem(TDocumentPageDataType type) {
    const CPageItem& item = GetPageItem(type);
    Verify(!item.className.empty());
    return item;
}

template <class Change>
void EditUnderLock(CBatchPage& page, Change&& change) {
    CBatchPagesLock lock(page);
    page.Edit(std::forward<Change>(change));
    lock.Release();
}

}  // namespace

// Items

VObj::CPtr<VObj::IObject> CBatchPage::LoadItem(TDocumentPageDataType type) {
    const CPageItem& item = GetObjectItem(type);
    Verify(IsLockHeld());
    const auto loaded = loadedItems.find(type);
    if (loaded != loadedItems.end() && !AsBuffered(loaded->second)) {
        return loaded->second;
    }
    if (!VObj::IsRegisteredClassName(item.className)) {
        RaiseUnavailable(u"class " + VObj::CUnicodeString(item.className));
    }
    const VObj::CPtr<CBufferedObject> found = FindItem(type);
    if (found && found->GetClassName() != item.className) {
        VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, item.stem);
    }
    VObj::CPtr<VObj::IObject> object = found ? found->CreateObject() : VObj::DoCreateObject(item.className);
    if (type == TDocumentPageDataType::ShellData) {
        shellDataChecksum = ChecksumOf(*object);
    }
    loadedItems.insert_or_assign(type, object);
    return object;
}

/// The item as it is in memory, or else in the storage. Null without one.
VObj::CPtr<CBufferedObject> CBatchPage::FindItem(TDocumentPageDataType type) const {
    const auto loaded = loadedItems.find(type);
    if (loaded != loadedItems.end()) {
        const VObj::CPtr<CBufferedObject> buffered = AsBuffered(loaded->second);
        return buffered ? buffered : VObj::Make<CBufferedObject>(loaded->second.Get());
    }
    if (!current->flags.Has(*GetPageItem(type).flag)) {
        return nullptr;
    }
    VObj::CPtr<CBufferedObject> item = GetDataStorage().GetItemBuffered(type);
    if (!item) {
        VObj::WarnAndContinue([&] { VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, GetPageItem(type).stem); });
    }
    return item;
}

VObj::CPtr<CBufferedObject> CBatchPage::GetItemBuffered(TDocumentPageDataType type) const {
    GetObjectItem(type);
    if (type == TDocumentPageDataType::TextStorage && current->flags.Has(TPageFlag::ResetText)) {
        RaiseUnavailable(u"texts of pages");
    }
    return FindItem(type);
}

void CBatchPage::SetItem(TDocumentPageDataType type, const VObj::IObject* object) {
    Verify(IsLockHeld() && (object == nullptr || VObj::GetObjectClassName(*object) == GetObjectItem(type).className));
    FindChangedShellData();
    CBatchPageAttributes record = GetAttributes();
    // What was still to be done to the old item does not concern the new one.
    if (type == TDocumentPageDataType::Layout) {
        record.flags.Remove(TPageFlag::EmptyLayout);
    } else if (type == TDocumentPageDataType::TextStorage) {
        record.flags.Remove(TPageFlag::ResetText);
    }
    Commit(std::move(record), EUndo::Recorded, {{type, VObj::Make<CBufferedObject>(object)}});
}

VObj::CPtr<IPropertySet> CBatchPage::GetShellData() {
    return GetItem<IPropertySet>(TDocumentPageDataType::ShellData);
}

/// Whoever has them changes them in place.
void CBatchPage::FindChangedShellData() {
    constexpr auto type = TDocumentPageDataType::ShellData;
    const auto loaded = loadedItems.find(type);
    if (loaded == loadedItems.end() || modified.Has(type) || ChecksumOf(*loaded->second) == shellDataChecksum) {
        return;
    }
    modified.Add(type);
    CBatchPageAttributes record = GetAttributes();
    record.flags.Add(TPageFlag::HasShellData);
    Commit(std::move(record), EUndo::None);
}

void CBatchPage::SetBufferedData(const CBufferedPageItems& items) {
    // Without its class's name, an item of another kind could not be told from the right one once it is stored.
    Verify(IsLockHeld() && std::ranges::all_of(items, [](const auto& entry) {
               const auto& [type, item] = entry;
               return LayoutDataTypes.Has(type) &&
                      (!item || !item->HasObject() || item->GetClassName() == GetObjectItem(type).className);
           }));
    CBatchPageAttributes record = GetAttributes();
    record.ResetResults(true);
    Commit(std::move(record), EUndo::Recorded, items);
}

void CBatchPage::SetAuxData(VObj::CPtr<CBufferedObject> documentPart, VObj::CPtr<CBufferedObject> pagePart) {
    Verify(IsLockHeld());
    const auto auxData = VObj::Make<CBatchPageStorageAuxData>();
    auxData->SetAuxData(std::move(documentPart), std::move(pagePart));
    Commit(GetAttributes(), EUndo::None,
           {{TDocumentPageDataType::AuxData, VObj::Make<CBufferedObject>(auxData.Get())}});
}

void CBatchPage::DeleteLayout() {
    EditUnderLock(*this, [](CBatchPageAttributes& record) { record.ResetResults(true); });
}

void CBatchPage::DeleteText() {
    EditUnderLock(*this, [](CBatchPageAttributes& record) { record.ResetResults(false); });
}

void CBatchPage::DeletePageStructure(bool resetText) {
    EditUnderLock(*this, [=](CBatchPageAttributes& record) {
        record.flags = record.flags - CPageFlags{TPageFlag::HasPageStructure, TPageFlag::HasDocumentSynthesisData};
        record.synthesisEvent = {};
        if (resetText && record.flags.Has(TPageFlag::HasTextStorage)) {
            record.flags.Add(TPageFlag::ResetText);
        }
    });
}

/// Brings the items in line with a new record. The new ones are only in memory yet.
void CBatchPage::ReplaceItems(CPageFlags newFlags, const CBufferedPageItems& newItems) {
    if (!IsLockHeld()) {
        stored = PageDataTypesOf(newFlags);
        return;
    }
    PageDataTypesOf(current->flags - newFlags).ForEach([this](auto type) {
        loadedItems.erase(type);
        modified.Set(type, stored.Has(type));
    });
    for (const auto& [type, item] : newItems) {
        loadedItems.insert_or_assign(type, item);
        modified.Add(type);
    }
    // Whoever names an item that is not in memory has put it into the storage.
    PageDataTypesOf(newFlags - current->flags).ForEach([this](auto type) {
        if (!loadedItems.contains(type)) {
            stored.Add(type);
            modified.Remove(type);
        }
    });
}

// The storage

void CBatchPage::Save() {
    Verify(IsLockHeld());
    FindChangedShellData();
    const CRecord before = persisted;
    StoreItems();
    if (persisted != before) {
        NotifyChanged({TDocumentPageChange::Attributes});
    }
    if (isRestoreDataOutdated && HasRestoreData()) {
        GetDataStorage().SaveRestoreAttributes(*current);
    }
    isRestoreDataOutdated = false;
}

void CBatchPage::StoreItems() {
    // In this order no item is ever stored without one that it needs.
    (modified & PageDataTypesOf(current->flags)).ForEach([this](auto type) {
        GetDataStorage().SetItemBuffered(type, *FindItem(type));
        if (type == TDocumentPageDataType::ShellData) {
            shellDataChecksum = ChecksumOf(*loadedItems.at(type));
        }
        stored.Add(type);
        modified.Remove(type);
        UpdatePersisted();
    });
    if (!modified.IsEmpty()) {
        GetDataStorage().Remove(modified);
        stored = stored - modified;
        modified = {};
        UpdatePersisted();
    }
}

bool CBatchPage::TrySaveAndUnload() {
    Verify(IsLockHeld());
    const auto isInUse = [](const auto& entry) {
        return !AsBuffered(entry.second) && entry.second->GetReferenceCount() > 1;
    };
    if (GetUndoManager() != nullptr || std::ranges::any_of(loadedItems, isInUse)) {
        return false;
    }
    return VObj::WarnAndContinue([this] {
        Save();
        Unload();
    });
}

void CBatchPage::Unload() {
    Verify(modified.IsEmpty());
    loadedItems.clear();
}

bool CBatchPage::HasRestoreData() const {
    return !GetOwner().GetDebugOptions().GetAttributes().Has(TDocumentDebugOptions::DontSaveRestoreInfo);
}

CPageDataTypes CBatchPage::GetStoredDataTypes() const {
    CPageDataTypes types = stored;
    return types.Set(TDocumentPageDataType::Restore, HasRestoreData());
}

int32_t CBatchPage::GetStorageMode() const {
    return GetOwner().ResolveStorageMode(GetAttributes().createEvent.storageMode);
}

IBatchPageDataStorage& CBatchPage::GetDataStorage() const {
    if (!storage) {
        storage = GetOwner().CreatePageStorage(GetId(), GetStorageMode());
    }
    return *storage;
}

CBatchPageAttributes CBatchPage::CopyTo(IBatchPageDataStorage& target) {
    FindChangedShellData();
    const CPageDataTypes items = PageDataTypesOf(current->flags);
    target.CopyFrom(GetDataStorage(), items - modified, false);
    (items & modified).ForEach([&](auto type) { target.SetItemBuffered(type, *FindItem(type)); });
    if (HasRestoreData()) {
        target.SaveRestoreAttributes(*current);
    }
    return *current;
}

}  // namespace Kavari
