#include "Export/Task/ExportTaskExecutor.h"

#include "Document/Background/BackgroundProcessesManager.h"
#include "Document/Background/PageProcessingTaskContext.h"
#include "Document/Batch/Batch.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pages/BatchPages.h"
#include "Export/Task/ExportTask.h"
#include "Foundation/ForeignCalls.h"
#include "Foundation/Messages.h"
#include "Library/KavariOptions.h"

#include <Kavari/ErrorText.h>
#include <Kavari/IDocumentProcessor.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using Export::ETaskOutcome;
using All = IBatchPagesProcessQueue;

CExportTaskExecutor::CExportTaskExecutor(CBatch& pagesDocument, const CBatchPagesArray& nextPages)
    : document(pagesDocument),
      queue(document.GetProcessQueue(true)),
      session(queue->OpenSession(VObj::Make<CPageProcessingTaskContext>(document, true), true)),
      next(nextPages.begin(), nextPages.end()) {}

CExportTaskExecutor::~CExportTaskExecutor() {
    if (queue->HasSession(session)) {
        VObj::WarnAndContinue([this] { queue->CloseSession(session); });
    }
}

/// In a call of the host's callback another operation may have begun with the page since the export did, or the
/// document may have let go of its workers.
void CExportTaskExecutor::AddTask(VObj::CPtr<Export::IExportPageTask> task) {
    if (!queue->HasSession(session)) {
        task->OnTaskEnded(ETaskOutcome::Withdrawn);
        return;
    }
    CBatchPage* const page = document.Pages().GetPageById(task->GetPageId());
    VObj::Verify(page != nullptr);
    if (document.GetProcessor().IsPageInProgress(*page)) {
        CErrorText error;
        error.text = ERR_KV_SOME_PAGES_ARE_LOCKED.SubstParam(GetKavariOptions()->GetProgramName());
        task->SetTaskError(error);
        task->OnTaskEnded(ETaskOutcome::Failed);
        return;
    }
    const auto pattern = next.empty() ? nullptr : task->MakeFor(task->GetPageId(), page->GetIndex());
    if (!TakeGuess(task)) {
        Queue(*page, task);
    }
    if (pattern) {
        GuessNext(*pattern);
    }
}

uint32_t CExportTaskExecutor::Queue(CBatchPage& page, const VObj::CPtr<Export::IExportPageTask>& task) {
    const auto pageTask = VObj::Make<CExportTask>(task);
    pageTask->PrepareFromPage(page);
    const uint32_t id = queue->AddTask(session, pageTask, page.GetId());
    pending.emplace(id, task);
    return id;
}

void CExportTaskExecutor::GuessNext(const Export::IExportPageTask& pattern) {
    const auto most = static_cast<std::size_t>(2 * GetBackgroundProcessesManager()->GetDefaultProcessCount());
    while (!next.empty() && guesses.size() < most) {
        const VObj::CPtr<CBatchPage> page = std::move(next.front());
        next.pop_front();
        if (page->GetId() == pattern.GetPageId() || document.GetProcessor().IsPageInProgress(*page)) {
            continue;
        }
        CGuess guess;
        guess.task = pattern.MakeFor(page->GetId(), page->GetIndex());
        guess.wanted = VObj::StoredBytes(*guess.task);
        // Whatever is wrong with the page is told when the exporter comes to it.
        if (VObj::Swallow<VObj::CException>([&] { guess.taskId = Queue(*page, guess.task); })) {
            guesses.emplace(page->GetId(), std::move(guess));
        }
    }
}

bool CExportTaskExecutor::TakeGuess(const VObj::CPtr<Export::IExportPageTask>& task) {
    const auto found = guesses.extract(task->GetPageId());
    if (found.empty() || found.mapped().wanted != VObj::StoredBytes(*task)) {
        return false;
    }
    const CGuess& guess = found.mapped();
    if (const auto running = pending.find(guess.taskId); running != pending.end()) {
        running->second = task;
        return true;
    }
    if (!guess.task->IsRunBlocked()) {  // it has failed, or was withdrawn with others
        return false;
    }
    VObj::CopyObject(*guess.task, *task);
    task->OnTaskEnded(ETaskOutcome::Completed);
    return true;
}

/// Whatever becomes of one result, the others are told, too.
void CExportTaskExecutor::CollectResults() {
    if (!queue->HasSession(session)) {
        for (const auto& [id, task] : std::exchange(pending, {})) {
            task->OnTaskEnded(ETaskOutcome::Withdrawn);
        }
        return;
    }
    std::exception_ptr failure;
    const auto tell = [&](const CQueuedPageTask& done, auto&& news) {
        const auto task = TakePending(done);
        try {
            news(*task);
        } catch (...) {
            failure = failure ? failure : std::current_exception();
        }
    };
    for (const CQueuedPageTask& done : queue->TakeCompletedTasks(session, All::All)) {
        tell(done, [&](Export::IExportPageTask& task) {
            const auto& result = dynamic_cast<const CExportTask&>(*done.task).GetPageTask();
            if (result.Get() != &task) {
                VObj::CopyObject(*result, task);
            }
            task.OnTaskEnded(ETaskOutcome::Completed);
        });
    }
    for (const CFailedPageTask& failed : queue->TakeFinishedTasks(session, All::All)) {
        tell(failed.task, [&](Export::IExportPageTask& task) {
            task.SetTaskError(failed.error);
            task.OnTaskEnded(ETaskOutcome::Failed);
        });
    }
    if (failure) {
        std::rethrow_exception(failure);
    }
}

void CExportTaskExecutor::WaitForAllTasks() {
    constexpr int32_t stepMilliseconds = 20;
    const auto options = GetKavariOptions();
    for (CollectResults(); !pending.empty(); CollectResults()) {
        if (!CallForeign([&] { return options->GetWaitCallback()->OnWait(stepMilliseconds); })) {
            WithdrawQueuedTasks();
            VObj::ThrowUserException();
        }
    }
}

void CExportTaskExecutor::WithdrawQueuedTasks() {
    if (queue->HasSession(session)) {
        const auto waitCallback = GetKavariOptions()->GetWaitCallback();
        for (const CQueuedPageTask& withdrawn : queue->WithdrawQueuedTasks(session, waitCallback)) {
            TakePending(withdrawn)->OnTaskEnded(ETaskOutcome::Withdrawn);
        }
    }
    CollectResults();
}

VObj::CPtr<Export::IExportPageTask> CExportTaskExecutor::TakePending(const CQueuedPageTask& task) {
    const auto found = pending.extract(task.taskId);
    VObj::Verify(!found.empty());
    return found.mapped();
}

}  // namespace Kavari
