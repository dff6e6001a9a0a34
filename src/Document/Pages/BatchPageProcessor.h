#pragma once

#include "Document/Pages/PageArrays.h"

#include <Kavari/IPageProcessingListener.h>

namespace Kavari {

class CBatch;

/// What became of a page. `Cancelled` and `NotProcessable` end the work on all pages.
enum class TPageProcessingState { Processed, Skipped, Failed, Cancelled, NotProcessable };

/// One kind of work on pages. `CPageSetProcessor` hands it one page after the other.
///
/// A class of its own supplies `ProcessPage`; all around it is done here: the page is locked, its changes are one undo
/// step, and what goes wrong is kept with the page.
class CBatchPageProcessor {
public:
    explicit CBatchPageProcessor(CBatch& processedDocument) noexcept : document(processedDocument) {}
    CBatchPageProcessor(const CBatchPageProcessor&) = delete;
    CBatchPageProcessor& operator=(const CBatchPageProcessor&) = delete;
    virtual ~CBatchPageProcessor() = default;

    // What the page-set processor calls

    /// The page must be of this document. The listener may be null.
    void AttachPage(CBatchPage& attachedPage, IProcessingCallback& usedCallback, IPageProcessingListener* usedListener);
    void DetachPage() noexcept;
    virtual bool CanProcess() const;
    /// Whether the page is locked while it is worked on. One that somebody else holds is then left alone; without this
    /// it raises ERR_KV_SOME_PAGES_ARE_LOCKED.
    virtual bool NeedsPageLock() const { return true; }
    /// Works on the attached page.
    TPageProcessingState RunOnPage();

    /// Whether texts for the user are kept with the page instead of being shown.
    void SetKeepsTexts(bool areKept) noexcept { keepsTexts = areKept; }

protected:
    virtual void OnPageAttached() {}
    virtual void BeforeProcessing() {}
    /// Asked under the page's lock. A page that needs none keeps its old errors and warnings.
    virtual bool NeedsProcessing() { return true; }
    /// What it throws is kept with the page, and the work goes on with the next one.
    virtual void ProcessPage() = 0;
    virtual void OnPageProcessed(bool hasSucceeded);

    /// Whether errors and warnings of the work are kept with the page, and whether the old ones stay.
    virtual bool StoresWarnings() const { return true; }
    virtual bool KeepsOldWarnings() const { return false; }

    CBatch& GetDocument() const noexcept { return document; }
    CBatchPage& GetPage() const { return *page; }
    IProcessingCallback& GetCallback() const { return *callback; }
    /// Keeps the first state that is not `Processed`; only `Cancelled` replaces it.
    void SetState(TPageProcessingState newState) noexcept;

private:
    class CPageProcessingMessageHandler;

    CBatch& document;
    VObj::CPtr<CBatchPage> page;
    VObj::CPtr<IProcessingCallback> callback;
    VObj::CPtr<IPageProcessingListener> listener;
    bool keepsTexts = false;
    TPageProcessingState state = TPageProcessingState::Processed;
    /// Of the attached page.
    VObj::CArray<CProcessingMessage> messages;
    VObj::CArray<VObj::CUnicodeString> texts;

    void LookForCancellation();
    void CheckNotLockedByOthers() const;
    void Work();
    void WorkOnNeededPage();
    void StoreMessages();
};

}  // namespace Kavari
