/*
 * Runs a processor over a set of pages, in the order of their numbers. The document is locked
 * while a page is chosen and again when its result is settled, but not while the processor works
 * on it. Pages may change in that time, so each is checked once more when its turn comes. Taking
 * the document also holds back the notices to listeners.
 */
#include "Document/Pages/PageSetProcessor.h"

#include "Document/Pages/BatchPageProcessor.h"
#include "Document/Pages/BatchPages.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Pdf/SourcePdfs.h"
#include "Foundation/ForeignCalls.h"
#include "Library/ProcessingStepScope.h"

#include <Kavari/IDocumentDebugOptions.h>

namespace Kavari {

CPageSetProcessor::CPageSetProcessor(CBatch& processedDocument, CBatchPageProcessor& usedProcessor,
                                     IProcessingCallback* hostCallback, IPageProcessingListener* hostListener)
    : document(processedDocument),
      processor(usedProcessor),
      listener(hostListener),
      callback(VObj::Make<CPageSetProcessingCallback>(hostCallback)),
      notificationsHold(document.Pages().GetNotifications()) {
    callback->SetProgressMapper([this](int32_t percent) { return MapProgress(percent); });
}

void CPageSetProcessor::TakeDocument() {
    if (!lock.IsHeld()) {
        notificationsHold.Acquire();
        lock.Lock(document);
    }
}

void CPageSetProcessor::GiveDocument() {
    if (lock.IsHeld()) {
        // The hold outlasts the unlocking, so that a flush during it sends nothing. Process ends
        // the hold first, for the opposite effect.
        lock.Unlock();
        notificationsHold.Release();
    }
}

CPageSetResult CPageSetProcessor::Process() {
    const CPdfDocumentCloseGuard closing(document.GetSourcePdfs().openFile);
    const CProcessingStepScope stage(callback);
    stage.ProcessMessages();
    Run();
    notificationsHold.Release();  // whoever listens hears of the last pages now
    GiveDocument();
    // After a stop this is the whole answer: Cancelled is left out although the callback reports
    // it.
    CPageSetResult result{TPageSetResult::PagesLeft};
    if (!isStopped) {
        result.Set(TPageSetResult::Cancelled, callback->IsCancelled());
        result.Set(TPageSetResult::PagesLeft, LeftCount() > 0);
        result.Set(TPageSetResult::NothingProcessed, !hasProcessedPage);
    }
    return result;
}

void CPageSetProcessor::Run() {
    if (document.HasHeaderError()) {
        TakeDocument();  // it may be in order again
    }
    if (MustEnd()) {
        return;
    }
    waiting = std::exchange(pages, {});
    RemoveDeletedPages(waiting);
    SortPagesByNumber(waiting);
    // Pages are taken from the back, where removing one moves no others, so the lowest number must
    // come last.
    std::ranges::reverse(waiting);
    std::erase_if(waiting, [this](const auto& page) { return !CanProcess(*page); });
    ReportProgress();
    while (!waiting.empty()) {
        TakeDocument();
        ProcessNext();
        waiting.pop_back();
        ReportProgress();
        if (MustEnd()) {
            return;
        }
    }
}

bool CPageSetProcessor::CanProcess(CBatchPage& page) const {
    processor.AttachPage(page, *callback, listener.Get());
    const bool canProcess = processor.CanProcess();
    processor.DetachPage();
    return canProcess;
}

void CPageSetProcessor::ProcessNext() {
    const VObj::CPtr<CBatchPage> page = waiting.back();
    if (page->IsLocked() && !page->IsLockHeld()) {
        heldByOthers.push_back(page);
    } else if (CanProcess(*page)) {
        ProcessPage(*page);
        ++doneCount;
    }
}

void CPageSetProcessor::ProcessPage(CBatchPage& page) {
    processor.AttachPage(page, *callback, listener.Get());
    CBatchPagesLock pageLock;
    if (processor.NeedsPageLock()) {
        // The document is still held here, so the page is locked under the same hold as the check
        // in ProcessNext.
        pageLock.AddPages({VObj::CPtr<CBatchPage>(&page)});
    }
    GiveDocument();
    // The page itself is still in the list: a single page gives 0 + 1 and is not one of many.
    const bool isOneOfMany = doneCount + std::ssize(waiting) > 1;
    const auto& debugOptions = document.GetDocumentDebugOptions().GetAttributes();
    processor.SetKeepsTexts(isOneOfMany && debugOptions.Has(TDocumentDebugOptions::DefaultMBResultOnBatchProcessing));
    const TPageProcessingState state = processor.RunOnPage();
    // A count of 1 means that ours is the last lock, and giving that back needs the page saved.
    // With 2, the page stays locked after our release and the saving can wait.
    if (pageLock.Contains(page) && !page.IsDeleted() && page.GetLockCount() == 1) {
        page.Save();  // while others can have the document
    }
    // Giving back the last lock changes the document's table, so the document comes first. Release
    // is called here because the destructor would turn a failure into a warning.
    TakeDocument();
    pageLock.Release();
    processor.DetachPage();
    switch (state) {
        case TPageProcessingState::Processed:
            hasProcessedPage = true;
            break;
        case TPageProcessingState::Skipped:
            break;
        case TPageProcessingState::Failed:
            heldByOthers.emplace_back(&page);
            break;
        case TPageProcessingState::NotProcessable:
            // The callback is cancelled as well, and this flag lets Process tell the two cases
            // apart.
            isStopped = true;
            [[fallthrough]];
        case TPageProcessingState::Cancelled:
            callback->SetCancelled();
            break;
    }
}

void CPageSetProcessor::ReportProgress() const {
    if (listener) {
        CallForeign([this] { listener->OnProgress(doneCount, LeftCount()); });
    }
}

/// From that of one page to that of all.
int32_t CPageSetProcessor::MapProgress(int32_t percent) const noexcept {
    const int32_t total = doneCount + LeftCount();
    if (total == 0) {
        return 0;
    }
    const int32_t start = doneCount * 100 / total;
    // This is where the next page starts. With one page done of three, the range is 33 to 66, and
    // 50 percent of the page gives 33 + 33 * 50 / 100 = 49.
    const int32_t end = (doneCount * 100 + 100) / total;
    return start + (end - start) * percent / 100;
}

}  // namespace Kavari
