#pragma once

#include "Document/Background/ProcessQueue.h"
#include "Document/Pages/PageArrays.h"

#include <Export/IExporter.h>

#include <deque>
#include <map>

namespace Kavari {

class CBatch;

/// Has exporters' work on pages done by worker processes. A page that fails, because its worker crashed say, fails
/// alone. Used by the thread that exports; the pages must be held.
class CExportTaskExecutor final : public Export::IExportTaskExecutor {
public:
    /// An exporter that makes a file after the other asks for the pages of one at a time. Workers then begin with those
    /// that come next, if they are given here in their order: on the guess that the exporter will want the same of
    /// them.
    explicit CExportTaskExecutor(CBatch& pagesDocument, const CBatchPagesArray& nextPages = {});
    ~CExportTaskExecutor() override;

    void AddTask(VObj::CPtr<Export::IExportPageTask> task) override;
    void CollectResults() override;
    /// Throws `VObj::CUserException` when whoever waits gives up.
    void WaitForAllTasks() override;
    void WithdrawQueuedTasks() override;

private:
    CBatch& document;
    const VObj::CPtr<IBatchPagesProcessQueue> queue;
    int32_t session;
    std::map<uint32_t, VObj::CPtr<Export::IExportPageTask>> pending;

    struct CGuess {
        VObj::CPtr<Export::IExportPageTask> task;
        /// The task before it was run, in stored form.
        VObj::CBytes wanted;
        uint32_t taskId = 0;
    };
    std::deque<VObj::CPtr<CBatchPage>> next;
    std::map<CPageId, CGuess> guesses;

    uint32_t Queue(CBatchPage& page, const VObj::CPtr<Export::IExportPageTask>& task);
    /// The pattern says what is wanted of pages, and is for the one that was asked for.
    void GuessNext(const Export::IExportPageTask& pattern);
    /// Answers whether the task's work was begun before.
    bool TakeGuess(const VObj::CPtr<Export::IExportPageTask>& task);
    VObj::CPtr<Export::IExportPageTask> TakePending(const CQueuedPageTask& task);
};

}  // namespace Kavari
