#pragma once

#include "Document/Background/ProcessQueue.h"

#include <deque>
#include <memory>

namespace Kavari {

/// Runs a document's tasks on the caller's thread, one at a time.
class CBatchPagesInprocProcessQueue final : public IBatchPagesProcessQueue {
public:
    int32_t OpenSession(VObj::CPtr<VObj::IObject> context, bool sharesPages) override;
    void CloseSession(int32_t session) override;
    bool HasSession(int32_t id) const override {
        return id >= 0 && id < std::ssize(sessions) && sessions[static_cast<std::size_t>(id)] != nullptr;
    }
    uint32_t AddTask(int32_t session, VObj::CPtr<IGenericTask> task, CPageId page) override;
    CQueuedPageTasks TakeCompletedTasks(int32_t session, int32_t maximum) override;
    VObj::CArray<CFailedPageTask> TakeFinishedTasks(int32_t session, int32_t maximum) override;
    CQueuedPageTasks GetQueuedTasks(int32_t session) override;
    CQueuedPageTasks TakeCancelledTasks(int32_t session) override;
    CQueuedPageTasks WithdrawQueuedTasks(int32_t session, const VObj::CPtr<IWaitCallback>& waitCallback) override;
    CQueuedPageTasks RemoveQueuedTasks(int32_t session, const VObj::CArray<uint32_t>& taskIds) override;
    void RunNextTask(EngineTools::IProcessMessagesCallback* callback) override;
    void PrioritizeTask(uint32_t taskId, bool dedicate) override;
    bool IsTaskRunning(CPageId page) const override { return running != nullptr && running->task.pageId == page; }
    bool IsSessionRunning(int32_t session) const override {
        return running != nullptr && HasSession(session) &&
               running->session == sessions[static_cast<std::size_t>(session)];
    }
    CRunningTaskInfo GetRunningTaskInfo(int32_t session) const override;
    int32_t GetQueuedTaskCount(int32_t session) const override;
    CProcessRects GetRunningTaskProgress(int32_t session) override;
    VObj::CArray<CProcessingMessage> CollectMessages() override { return {}; }

private:
    class CCallback;

    struct CSession {
        VObj::CPtr<VObj::IObject> context;
        /// Those that were cancelled are among them: they only wait to be taken back.
        std::deque<CQueuedPageTask> queued;
        std::deque<CQueuedPageTask> completed;
        std::deque<CFailedPageTask> failed;
        bool isClosed = false;
    };
    struct CRun {
        /// Closed, perhaps.
        std::shared_ptr<CSession> session;
        CQueuedPageTask task;
        int32_t percent = 0;
        VObj::CArray<CProcessRect> rects;
    };

    /// A closed session leaves an empty place for the next one.
    VObj::CArray<std::shared_ptr<CSession>> sessions;
    uint32_t nextTaskId = 0;
    /// The session whose turn it was last.
    int32_t lastSession = -1;
    /// Null while nothing runs.
    CRun* running = nullptr;

    CSession& GetSession(int32_t id) const;
    /// The session whose turn it is, made the last one; null when there is nothing to run.
    std::shared_ptr<CSession> ChooseSession();
    static void Run(CRun& run, EngineTools::IProcessMessagesCallback* callback);
};

}  // namespace Kavari
