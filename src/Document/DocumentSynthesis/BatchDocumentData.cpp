#include "Document/DocumentSynthesis/BatchDocumentData.h"

#include "Document/Batch/BatchLock.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Pages/BatchPages.h"
#include "Foundation/Damage.h"
#include "Foundation/ForeignCalls.h"

#include <VObj/Files/FileSystem.h>

namespace Kavari {

using VObj::Verify;

// What hosts see

VObj::CPtr<TextLayout::IDocumentGlobalData> CBatchDocumentData::GetGlobalData() {
    EnsureLoaded();
    return data.GetObject();
}

VObj::CPtr<const TextLayout::IDocumentGlobalData> CBatchDocumentData::GetConstGlobalData() {
    Verify(owner.IsLocked());
    return GetGlobalData();
}

void CBatchDocumentData::LockDocumentData(bool forWriting) {
    owner.Lock(forWriting, {TEntireDocumentDataPart::SynthesisData});
}

bool CBatchDocumentData::TryLockDocumentDataForWrite() {
    return owner.TryLockForWrite({TEntireDocumentDataPart::SynthesisData});
}

bool CBatchDocumentData::IsDocumentDataLocked() const {
    return document.GetLocks().IsLocked(CBatchLockKey::EntireDocumentData());
}

void CBatchDocumentData::UnlockDocumentData() {
    owner.Unlock();
}

// Versions and pages

int32_t CBatchDocumentData::GetGlobalDataVersion() {
    EnsureLoaded();
    return data.GetVersion();
}

CDocumentGlobalData::CPageIds CBatchDocumentData::GetCurrentPageIds() const {
    CBatchPagesArray pages = document.Pages().GetPages();
    SortPagesByNumber(pages);
    CDocumentGlobalData::CPageIds ids;
    std::ranges::transform(pages, std::back_inserter(ids), [](const auto& page) { return page->GetUniquePageId(); });
    return ids;
}

void CBatchDocumentData::UpdateGlobalDataPages() {
    Verify(owner.IsLockedForWriting());
    EnsureLoaded();
    data.SetPageIds(GetCurrentPageIds());
}

bool CBatchDocumentData::AreGlobalDataPagesCurrent() {
    EnsureLoaded();
    return data.GetPageIds() == GetCurrentPageIds();
}

void CBatchDocumentData::ResetGlobalData() {
    Verify(owner.IsLockedForWriting());
    EnsureLoaded();
    const CDocumentGlobalData::CPageIds pages = data.GetPageIds();
    data.Reset();
    data.SetPageIds(pages);
}

void CBatchDocumentData::CopyFrom(const CBatchDocumentData& other) {
    Verify(owner.IsLockedForWriting() && other.owner.IsLocked());
    data.Assign(other.data);
}

// The file

VObj::CUnicodeString CBatchDocumentData::GetPath() const {
    return VObj::FileSystem::MergePath(CEntireDocumentData::GetFolder(document.GetFolder()), u"docGDS.dat");
}

void CBatchDocumentData::EnsureLoaded() {
    if (!data.GetObject()) {
        Load();
    }
    if (!data.GetObject()) {
        data.Reset();
        if (owner.IsLockedForWriting()) {
            data.RaiseVersion();
        }
    }
}

/// Texts have copies of the styles that they use, so a damaged file must not keep anybody from them.
void CBatchDocumentData::Load() {
    const VObj::CUnicodeString path = GetPath();
    if (VObj::FileSystem::AccessFile(path)) {
        bool hasChanged = false;
        ReadUnlessDamaged([&] { hasChanged = data.Load(path); });
        if (hasChanged) {
            TellListeners();
        }
    }
}

void CBatchDocumentData::Refresh() {
    if (owner.IsLocked()) {
        return;  // what is loaded is what there is
    }
    CBatchLock lock(document);
    if (!IsDocumentDataLocked()) {
        Load();
    }
    lock.Unlock();
}

void CBatchDocumentData::SaveOnUnlock() {
    if (data.GetObject()) {
        VObj::FileSystem::MakeDir(CEntireDocumentData::GetFolder(document.GetFolder()), VObj::EBelongs::ToFolder);
        data.Save(GetPath());
        TellListeners();
    }
}

void CBatchDocumentData::TellListeners() {
    CallForeign([this] {
        listeners.Send([this](IDocumentSynthesisDataNotification& listener) { listener.OnGlobalDataChanged(*this); });
    });
}

}  // namespace Kavari
