#pragma once

#include "Document/Background/OperationPages.h"
#include "Document/Background/ProcessQueue.h"
#include "Document/Batch/Batch.h"
#include "Document/Pages/PageLocks.h"
#include "Foundation/Interfaces/UndoGroup.h"
#include "Library/ProcessingStepScope.h"

#include <Kavari/IDocumentOperation.h>

#include <chrono>

/// Work on many pages of a document, here or in worker processes.
///
/// An operation (`CBatchOperation`) makes a task of each page and puts it into a queue of the document
/// (ProcessQueue.h). The task does the work on what it has taken along of the page and brings back the results, which
/// the operation puts into the page. Tasks of all kinds stand on `CPageTask` (PageTask.h).
namespace Kavari {

class CBatchOperations;

/// What there is to say of a page when its work is done.
struct CBatchPageMessages {
    struct CMessage {
        CProcessingMessage message;
        /// For `OnPageMessage`.
        int32_t code = 0;
    };
    VObj::CArray<CMessage> messages;
    VObj::CArray<CDocumentProcessingTip> tips;
    /// Whether there was nothing to do on the page.
    bool isUnchanged = false;
};
/// A page that is among them loses what was said of it before.
using CPagesMessages = VObj::CMap<CPageId, CBatchPageMessages>;

/// What all operations have in common. A class of its own says which pages need work, makes the task of a page and puts
/// the results into it.
///
/// Whatever fails beside the work on a page, or is thrown by the host's callbacks, stops the operation and is raised
/// then.
class CBatchOperation : public IDocumentOperation, private EngineTools::IProcessMessagesCallback {
public:
    ~CBatchOperation() override;

    void AddPages(const CDocumentPagesArray& newPages) override;
    void Start(const CDocumentOperationSettings& newSettings) override;
    /// From inside another call it takes effect at the end of that one.
    void Stop() override;
    bool Process() override;
    void PrioritizePage(IDocumentPage& page, bool dedicate) override;
    void RemovePages(const CDocumentPagesArray& removedPages) override;
    void Pause() override;
    void Resume() override;
    bool HasPendingWorkWhilePaused() const override { return isPaused && HasPagesInWork(); }
    bool IsPausedAndIdle() const override { return isPaused && !HasPagesInWork(); }
    bool IsStarted() const override { return session != NoSession; }
    bool IsCompleted() const override { return GetCounts().remaining == 0; }
    bool ContainsPage(const IDocumentPage& page) const override;
    CDocumentOperationCounts GetCounts() const override;
    CDocumentOperationFlags GetOperationFlags() const override { return flags; }
    CDocumentPagesArray GetCompletedPages() const override;

    CBatch& GetDocument() const { return *document; }
    bool UsesWorkers() const noexcept { return settings.usesWorkers; }
    /// One step, while the host waits for another operation. What fails is raised by the host's next call to this one.
    void GoOnForOthers();

protected:
    enum class EDocumentData { Needed, NotNeeded };

    /// Tasks may need what the texts of all pages share.
    CBatchOperation(CBatch& processedDocument, CBatchOperations& ownOperations, EDocumentData documentData);

    /// Called before the first page of each run.
    virtual void OnStart() {}
    /// Without the page's lock.
    virtual bool NeedsProcessing(CBatchPage& page) = 0;
    /// Null for a page that needs no work after all. The page is held, here and until it is finished.
    virtual VObj::CPtr<IGenericTask> CreatePageTask(CBatchPage& page) = 0;
    virtual void ApplyTaskResult(IGenericTask& task, CBatchPage& page, CPagesMessages& messages) = 0;

    void SetFlag(TDocumentOperationFlag flag, bool isSet = true) { flags.Set(flag, isSet); }
    /// A page that the application of a result has made. It is finished together with the first one.
    void AddCreatedPage(CBatchPage& page);

private:
    using EState = TOperationPageState;
    static constexpr int32_t NoSession = -1;

    const VObj::CPtr<CBatch> document;
    /// All of the document.
    const VObj::CPtr<CBatchOperations> operations;
    const EDocumentData neededData;

    COperationPages pages;
    /// Holds the pages in work.
    CBatchPagesLock inWork;
    CDocumentOperationFlags flags{TDocumentOperationFlag::NothingChanged};
    bool isPaused = false;

    // While it is started

    CDocumentOperationSettings settings;
    std::optional<CProcessingStepScope> stage;
    VObj::CPtr<IBatchPagesProcessQueue> queue;
    int32_t session = NoSession;
    /// How many tasks may be waiting for their turn.
    int32_t queueLimit = 1;
    /// Pages that were made for the result that is being applied.
    CBatchPagesArray createdPages;
    /// The places of pages that are to be removed when the call ends.
    VObj::CArray<std::size_t> leaving;

    // Calls of the host, which may be nested

    int32_t callDepth = 0;
    bool isStopWanted = false;
    /// The first one that the host has yet to hear of. Between two calls it has one only after `GoOnForOthers`.
    std::exception_ptr failure;

    template <class Work>
    void RunCall(Work&& work);
    /// Goes on with the next step when this one fails.
    template <class Step>
    void Try(Step&& step);
    template <class Call>
    void Tell(Call&& call);

    /// Somebody may have let go of the workers, even a callback.
    bool HasSession() const { return IsStarted() && queue->HasSession(session); }
    bool HasPagesInWork() const { return IsStarted() && pages.GetCount(EState::Submitted) > 0; }

    bool RunStep();
    void StopWork();
    void RemoveLeavingPages();
    void SubmitPages();
    bool SubmitPage(std::size_t place);
    bool HoldPage(std::size_t place);
    void Skip(std::size_t place);
    bool SubmitTask(std::size_t place, CPagesMessages& messages);

    bool ApplyNextResults();
    void ApplyResult(const CQueuedPageTask& task);
    void ApplyFailure(const CFailedPageTask& task);
    void TakeBack(const CQueuedPageTasks& tasks, EState newState);
    void TakeBackPages(const VObj::CArray<std::size_t>& places, EState newState);
    /// The messages belong to the step of undo, which ends before the host hears of anything.
    void FinishPages(const CBatchPagesArray& finished, const CPagesMessages& messages,
                     CUndoStackGroup step = CUndoStackGroup(nullptr));
    void FinishPage(CBatchPage& page, const CBatchPageMessages* messages);
    void TellMessage(CBatchPage& page, const CProcessingMessage& message, int32_t code);

    void ReportProgress();
    void ReportProcessRects();
    void ReportQueueMessages();

    void ProcessMessages() override;
    bool IsCancelled() override;
};

}  // namespace Kavari
