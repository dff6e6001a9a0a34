#pragma once

#include "Document/DocumentSynthesis/DocumentGlobalData.h"

#include <Kavari/IDocumentSynthesisData.h>
#include <Kavari/ListenerList.h>

namespace Kavari {

class CBatch;
class CEntireDocumentData;

/// What the texts of a document's pages share (IDocumentSynthesisData.h), for one opening of the document.
///
/// The file in "docdata" has what the last one left who wrote. It is read again under each lock of the document-wide
/// data, and by `Refresh`.
class CBatchDocumentData final : public IDocumentSynthesisData {
public:
    CBatchDocumentData(CBatch& owningDocument, CEntireDocumentData& lockedData) noexcept
        : document(owningDocument), owner(lockedData) {}

    VObj::CPtr<TextLayout::IDocumentGlobalData> GetGlobalData() override;
    VObj::CPtr<const TextLayout::IDocumentGlobalData> GetConstGlobalData() override;
    void LockDocumentData(bool forWriting) override;
    bool TryLockDocumentDataForWrite() override;
    bool IsDocumentDataLocked() const override;
    void UnlockDocumentData() override;
    void AddListener(IDocumentSynthesisDataNotification& listener, int32_t priority) override {
        listeners.Add(listener, priority);
    }
    void RemoveListener(IDocumentSynthesisDataNotification& listener) override { listeners.Remove(listener); }

    /// Goes up each time that somebody gets the data to write. Pages note which one their texts were made with.
    int32_t GetGlobalDataVersion();
    /// The pages that the data were last made for are the document's pages now. To be called under the lock for
    /// writing.
    void UpdateGlobalDataPages();
    bool AreGlobalDataPagesCurrent();
    /// Begins the data anew, for the same pages. To be called under the lock for writing.
    void ResetGlobalData();
    /// Takes over the data of another document. To be called under both locks, this one for writing.
    void CopyFrom(const CBatchDocumentData& other);
    /// Takes over what others have stored. Does nothing while somebody has the lock.
    void Refresh();

    // What the lock does (EntireDocumentData.h)

    void LoadOnLock() { Load(); }
    void OnWriteLockTaken() noexcept { data.RaiseVersion(); }
    void SaveOnUnlock();

private:
    CBatch& document;
    CEntireDocumentData& owner;
    CDocumentGlobalData data;
    CListenerList<IDocumentSynthesisDataNotification, ESendMode::Snapshot> listeners;

    VObj::CUnicodeString GetPath() const;
    void EnsureLoaded();
    void Load();
    void TellListeners();
    CDocumentGlobalData::CPageIds GetCurrentPageIds() const;
};

}  // namespace Kavari
