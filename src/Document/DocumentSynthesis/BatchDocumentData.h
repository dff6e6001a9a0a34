#pragma once

#include "Document/DocumentSynthesis/DeletedStylesStorage.h"
#include "Document/DocumentSynthesis/DocumentGlobalData.h"
#include "Document/DocumentSynthesis/DocumentSynthesisCache.h"

#include <Kavari/ListenerList.h>

namespace Kavari {

class CBatch;
class CEntireDocumentData;

/// What the texts of a document's pages share (IDocumentSynthesisData.h), for one opening of the document.
///
/// The files in "docdata" have what the last one left who wrote. They are read again under each lock of the
/// document-wide data, and the styles also by `Refresh`.
class CBatchDocumentData final : public IDocumentSynthesisData {
public:
    CBatchDocumentData(CBatch& owningDocument, CEntireDocumentData& lockedData) noexcept
        : document(owningDocument), owner(lockedData) {}

    VObj::CPtr<TextLayout::IDocumentGlobalData> GetGlobalData() override;
    VObj::CPtr<const TextLayout::IDocumentGlobalData> GetConstGlobalData() override;
    VObj::CPtr<IDeletedStylesStorage> GetDeletedStyles() override;
    VObj::CPtr<const IDeletedStylesStorage> GetConstDeletedStyles() override;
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
    /// The pages that the data were last made for are the document's pages now, without those `left` to be done. To be
    /// called under the lock for writing.
    void UpdateGlobalDataPages(const std::set<CUniquePageId>& left = {});
    /// The same for pages that the data were made for elsewhere.
    void SetGlobalDataPages(CDocumentGlobalData::CPageIds pages);
    const CDocumentGlobalData::CPageIds& GetGlobalDataPages();
    bool AreGlobalDataPagesCurrent();
    /// Those that follow another page now than they did then.
    std::set<CUniquePageId> FindMovedPages();
    /// Begins the data anew, for the same pages, and clears the cache. Styles that somebody has named or added stay,
    /// and all where `MustKeepStyles` says so. To be called under the lock for writing.
    void ResetGlobalData();
    /// Whether undo may bring back texts, with styles that no text has at the moment.
    bool MustKeepStyles() const;
    /// Whether synthesis has left anything there.
    bool HasFindings();
    /// Open as long as the data are locked.
    CDocumentSynthesisCache& GetSynthesisCache();
    /// Takes over the data of another document, whose files are there already. To be called under both locks, this one
    /// for writing.
    void CopyFrom(CBatchDocumentData& other);
    /// Stores the data under the lock for writing, so that pages may use new styles.
    void Flush();
    /// Takes over what others have stored. Does nothing while somebody has the lock.
    void Refresh();

    // What the lock does (EntireDocumentData.h)

    void LoadOnLock();
    void OnWriteLockTaken() noexcept { data.RaiseVersion(); }
    void SaveOnUnlock();
    /// Lets go of the cache's files. What has changed there is stored under the lock for writing.
    void CloseCache();

private:
    CBatch& document;
    CEntireDocumentData& owner;
    CDocumentGlobalData data;
    const VObj::CPtr<CDeletedStylesStorage> deletedStyles = VObj::Make<CDeletedStylesStorage>();
    /// Whether they have those of the file.
    bool areDeletedStylesLoaded = false;
    CDocumentSynthesisCache cache;
    CListenerList<IDocumentSynthesisDataNotification, ESendMode::Snapshot> listeners;

    /// In "docdata".
    VObj::CUnicodeString GetPath(VObj::CUnicodeStringView name) const;
    void EnsureLoaded();
    void Load();
    void LoadDeletedStyles();
    void TellListeners();
    CDocumentGlobalData::CPageIds GetCurrentPageIds() const;
};

}  // namespace Kavari
