/// The way of a page's data to the disk and out of memory.

#include "Document/Image/ImageLoadData.h"
#include "Document/Page/BatchPage.h"

#include <Kavari/IDocumentDebugOptions.h>

namespace Kavari {

using Type = TDocumentPageDataType;

void CBatchPage::Save() {
    VerifyLockHeld();
    UpdateRecognitionState();
    FindEditsInPlace();
    const CRecord before = persisted;
    try {
        StoreItems();
    } catch (const VObj::CFileException& exception) {
        // A picture that came from the page's source, only to be looked at, comes from there again.
        const bool isNeeded = modified != CPageDataTypes{Type::Image} || persisted->picture.format.has_value() ||
                              !CImageLoadData(*this, false).CanUseSourceFileDirectly();
        if (exception.Cause() != VObj::EFileCause::DiskFull || isNeeded) {
            throw;
        }
        modified = {};
        current = persisted;
        isRestoreDataOutdated = false;
    }
    if (persisted != before) {
        NotifyChanged({TDocumentPageChange::Attributes});
    }
    if (isRestoreDataOutdated && HasRestoreData()) {
        GetDataStorage().SaveRestoreAttributes(*current);
    }
    isRestoreDataOutdated = false;
}

void CBatchPage::StoreItems() {
    constexpr CPageDataTypes image{Type::Image};
    // The picture comes first, since it tells whether the layout still fits.
    if (modified.Has(Type::Image)) {
        if (current->flags.Has(TPageFlag::HasImage)) {
            StoreImage(GetDataStorage());
        } else {
            GetDataStorage().Remove(image);
        }
        OnStored(image);
    }
    const auto store = [this](CPageDataTypes types) {
        CBufferedPageItems items;
        types.ForEach([&](Type type) { items[type] = FindItem(type); });
        if (!items.empty()) {
            GetDataStorage().SetItemsBuffered(items);
            OnStored(types);
        }
    };
    store(modified & GetJointStorageDataTypes());
    store(modified);
}

void CBatchPage::OnStored(CPageDataTypes types) {
    types.ForEach([this](Type type) { RememberContent(type); });
    areTextsKnown = areTextsKnown || types.Has(Type::TextStorage);
    stored = (stored - types) | (types & PageDataTypesOf(current->flags));
    modified = modified - types;
    UpdatePersisted();
}

bool CBatchPage::TrySaveAndUnload() {
    VerifyLockHeld();
    const auto isInUse = [this](const auto& entry) { return IsInUse(entry.first); };
    if (GetUndoManager() != nullptr || std::ranges::any_of(loadedItems, isInUse)) {
        return false;
    }
    try {
        Save();
        Unload();
        return true;
    } catch (const VObj::CException& exception) {
        if (!GetOwner().HasHeaderError()) {
            VObj::Warning(exception);
        }
        return false;
    }
}

/// Whether anybody but the page and its parts has the live item.
bool CBatchPage::IsInUse(Type type) const {
    const VObj::IObject* const live = FindLive(type);
    if (live == nullptr) {
        return false;
    }
    int ownReferences = 1;
    if (type == Type::Layout || type == Type::TextStorage || type == Type::PageStructure) {
        ++ownReferences;  // the tracer's
    }
    if (type == Type::TextStorage && FindLive(Type::PageStructure) != nullptr) {
        ++ownReferences;
    }
    return live->GetReferenceCount() > ownReferences;
}

bool CBatchPage::HasRestoreData() const {
    return !GetOwner().GetDebugOptions().GetAttributes().Has(TDocumentDebugOptions::DontSaveRestoreInfo);
}

CPageDataTypes CBatchPage::GetStoredDataTypes() const {
    CPageDataTypes types = stored;
    return types.Set(Type::Restore, HasRestoreData());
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
    FindEditsInPlace();
    const CPageDataTypes items = PageDataTypesOf(current->flags);
    const CPageDataTypes inFiles = items - modified - GetJointStorageDataTypes();
    target.CopyFrom(GetDataStorage(), inFiles, false);
    // The record goes on naming one that is lost, since others need it to be there.
    (items - inFiles).ForEach([&](auto type) {
        if (type == Type::Image) {
            StoreImage(target);
        } else if (const VObj::CPtr<CBufferedObject> item = FindItem(type)) {
            target.SetItemBuffered(type, *item);
        }
    });
    if (HasRestoreData()) {
        target.SaveRestoreAttributes(*current);
    }
    return *current;
}

}  // namespace Kavari
