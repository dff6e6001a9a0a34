#pragma once

#include "Document/Background/ProcessQueue.h"

#include <Kavari/IBackgroundProcessesManager.h>

#include <set>

namespace Kavari {

/// Has a document's tasks run in worker processes, and tunes the document's share of them.
class CBatchPagesOutprocProcessQueue final : public IBatchPagesProcessQueue, public IDocumentProcessesAdjuster {
public:
    /// Brings the workers up to the number that is wanted.
    CBatchPagesOutprocProcessQueue();
    /// Gives up the document's share, and ends the workers that were started for it.
    ~CBatchPagesOutprocProcessQueue() override;

    int32_t OpenSession(VObj::CPtr<VObj::IObject> context, bool sharesPages) override;
    void CloseSession(int32_t session) override;
    bool HasSession(int32_t session) const override { return sessions.contains(session); }
    uint32_t AddTask(int32_t session, VObj::CPtr<IGenericTask> task, CPageId page) override;
    CQueuedPageTasks TakeCompletedTasks(int32_t session, int32_t maximum) override;
    VObj::CArray<CFailedPageTask> TakeFinishedTasks(int32_t session, int32_t maximum) override;
    /// A worker process of a task's own stays, for the next task that wants one.
    CQueuedPageTasks GetQueuedTasks(int32_t session) override;
    CQueuedPageTasks TakeCancelledTasks(int32_t) override { return {}; }
    CQueuedPageTasks WithdrawQueuedTasks(int32_t session, const VObj::CPtr<IWaitCallback>& waitCallback) override;
    CQueuedPageTasks RemoveQueuedTasks(int32_t session, const VObj::CArray<uint32_t>& taskIds) override;
    void RunNextTask(EngineTools::IProcessMessagesCallback*) override {}
    void PrioritizeTask(uint32_t taskId, bool dedicate) override;
    bool IsTaskRunning(CPageId page) const override { return pages.contains(page); }
    bool IsSessionRunning(int32_t session) const override { return channel->GetSession(session)->IsRunning(); }
    CRunningTaskInfo GetRunningTaskInfo(int32_t session) const override;
    int32_t GetQueuedTaskCount(int32_t session) const override;
    CProcessRects GetRunningTaskProgress(int32_t session) override;
    VObj::CArray<CProcessingMessage> CollectMessages() override { return channel->CollectMessages(); }

    void SetProcessCount(int32_t count) override { controller->SetProcessCount(count); }
    int32_t GetProcessCount() const override { return controller->GetProcessCount(); }
    bool ReleaseProcesses(int32_t count, bool wait) override { return controller->ReleaseProcesses(count, wait); }
    int32_t GetRunningTaskCount() const override { return controller->GetRunningTaskCount(); }
    void LetGo() override;
    void SetNiceness(int32_t newNiceness) override;

private:
    /// A task that was added and has not come back.
    struct CSubmittedTask {
        int32_t session = 0;
        CPageId page;
    };
    enum class EDedicated { Ends, Stays };

    const VObj::CPtr<IBackgroundProcessesManager> manager;
    /// Kept until the next work begins, so that whoever stops all workers doesn't have this start others.
    VObj::CPtr<IBackgroundExecutor> executor;
    VObj::CPtr<IBackgroundChannel> channel;
    VObj::CPtr<IProcessController> controller;
    int32_t niceness = 0;
    int32_t addedProcesses = 0;
    /// Those that were a task's own, and are to be another one's.
    int32_t spareProcesses = 0;
    uint32_t nextTaskId = 0;
    VObj::CMap<uint32_t, CSubmittedTask> submitted;
    struct CPageTasks {
        int32_t count = 0;
        bool isShared = false;
    };
    /// Those with submitted tasks.
    VObj::CMap<CPageId, CPageTasks> pages;
    /// Whether each open session shares pages.
    VObj::CMap<int32_t, bool> sessions;
    /// Tasks with a worker process of their own.
    std::set<uint32_t> dedicated;

    void Connect(VObj::CPtr<IBackgroundExecutor> newExecutor, int32_t share);
    void AddMissingProcesses();
    CQueuedPageTask TakeBack(const CNumberedTask& task, EDedicated ownProcess);
    CQueuedPageTasks TakeBack(const VObj::CArray<CNumberedTask>& tasks, EDedicated ownProcess);
    void Forget(VObj::CMap<uint32_t, CSubmittedTask>::iterator task);
    void ReleaseDedicatedProcess(uint32_t taskId, EDedicated ownProcess);
};

}  // namespace Kavari
