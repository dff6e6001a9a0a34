#pragma once

#include "Document/Batch/BatchLock.h"
#include "Document/Pages/PageNotifications.h"
#include "Document/Pages/PageSetProcessingCallback.h"

#include <Kavari/IPageProcessingListener.h>

namespace Kavari {

class CBatchPageProcessor;

/// Runs a page processor over pages of a document, one at a time and in the order of their numbers. Made for one run.
///
/// The document is locked only between pages, so that others get at it; the page that is worked on has its own lock.
/// Pages that others hold are left for another run.
class CPageSetProcessor {
public:
    /// Callback and listener may be null.
    CPageSetProcessor(CBatch& processedDocument, CBatchPageProcessor& usedProcessor, IProcessingCallback* hostCallback,
                      IPageProcessingListener* hostListener);
    CPageSetProcessor(const CPageSetProcessor&) = delete;
    CPageSetProcessor& operator=(const CPageSetProcessor&) = delete;
    ~CPageSetProcessor() { callback->SetProgressMapper({}); }

    void SetPages(CBatchPagesArray processedPages) { pages = std::move(processedPages); }
    /// A page that fails does not end the run, unless its lock cannot be given back.
    CPageSetResult Process();

private:
    CBatch& document;
    CBatchPageProcessor& processor;
    const VObj::CPtr<IPageProcessingListener> listener;
    const VObj::CPtr<CPageSetProcessingCallback> callback;

    CBatchPagesArray pages;
    /// Those of the run that are still to come. The last one is next, or being worked on.
    CBatchPagesArray waiting;
    CBatchPagesArray heldByOthers;
    int32_t doneCount = 0;
    bool hasProcessedPage = false;
    bool isStopped = false;

    CPageNotificationsHold notificationsHold;
    /// Taken and given back together with the hold.
    CBatchLock lock;

    void TakeDocument();
    void GiveDocument();
    void Run();
    bool MustEnd() const { return callback->IsCancelled() || document.HasHeaderError(); }
    bool CanProcess(CBatchPage& page) const;
    void ProcessNext();
    void ProcessPage(CBatchPage& page);
    void ReportProgress() const;
    int32_t LeftCount() const noexcept { return static_cast<int32_t>(waiting.size() + heldByOthers.size()); }
    int32_t MapProgress(int32_t percent) const noexcept;
};

}  // namespace Kavari
