#pragma once

#include "Background/WorkerPool.h"

#include <Kavari/IBackgroundExecutor.h>

/// The executor as callers see it: objects become bytes for the pool here, and bytes objects.
namespace Kavari {

class CBackgroundSession final : public IBackgroundSession {
public:
    CBackgroundSession(std::shared_ptr<CWorkerPool> workerPool, CWorkerPool::CSession poolSession)
        : pool(std::move(workerPool)), session(std::move(poolSession)) {}

    void AddTasks(const VObj::CArray<CNumberedTask>& tasks) override;
    VObj::CArray<CNumberedTask> TakeCompletedTasks(int32_t maximum) override;
    VObj::CArray<CFinishedTask> TakeFinishedTasks(int32_t maximum) override;
    VObj::CArray<CNumberedTask> TakeQueuedTasks() override;
    VObj::CPtr<IGenericTask> RemoveQueuedTask(uint32_t id) override;
    VObj::CArray<CNumberedTask> WithdrawQueuedTasks(const VObj::CPtr<IWaitCallback>& waitCallback) override;
    CRunningTaskInfo GetRunningTaskInfo() const override;
    int32_t GetQueuedTaskCount() const override { return GetRunningTaskInfo().queuedCount; }
    bool IsRunning() const override { return !GetRunningTaskInfo().running.empty(); }
    VObj::CMap<uint32_t, VObj::CArray<VObj::CPtr<VObj::IObject>>> GetExtraData() override;

    void Close();

private:
    const std::shared_ptr<CWorkerPool> pool;
    const CWorkerPool::CSession session;
    /// The tasks that are with the pool.
    VObj::CMap<uint32_t, VObj::CPtr<IGenericTask>> submitted;

    VObj::CPtr<IGenericTask> TakeSubmitted(uint32_t id);
    VObj::CArray<CNumberedTask> TakeSubmitted(const std::list<CPoolTask>& tasks);
};

/// A document's channel, which controls its share of the workers as well.
class CBackgroundChannel final : public IBackgroundChannel, public IProcessController {
public:
    CBackgroundChannel(std::shared_ptr<CWorkerPool> workerPool, int32_t share);

    int32_t OpenSession(const VObj::IObject* context, const IOtherLibraryInitTask& startTask) override;
    void CloseSession(int32_t id) override;
    VObj::CPtr<IBackgroundSession> GetSession(int32_t id) override;
    void PrioritizeTask(uint32_t taskId) override { pool->Prioritize(*channel, taskId); }
    VObj::CArray<CProcessingMessage> CollectMessages() override { return pool->TakeWarnings(*channel); }
    VObj::CPtr<IProcessController> GetProcessController() override { return VObj::CPtr<IProcessController>(this); }

    void SetProcessCount(int32_t count) override;
    int32_t GetProcessCount() const override;
    bool ReleaseProcesses(int32_t count, bool wait) override;
    void DedicateProcess(uint32_t taskId) override;
    bool ReleaseDedicatedProcess(uint32_t taskId) override;
    int32_t GetRunningTaskCount() const override;
    void LetGo() override;
    void SetNiceness(int32_t niceness) override;

private:
    const std::shared_ptr<CWorkerPool> pool;
    const std::shared_ptr<CPoolChannel> channel = std::make_shared<CPoolChannel>();
    VObj::CMap<int32_t, VObj::CPtr<CBackgroundSession>> sessions;
};

class CBackgroundExecutor final : public IBackgroundExecutor {
public:
    ~CBackgroundExecutor() override { pool->Stop(); }

    void Initialize(int32_t processCount, const CWorkerStartInfo& startInfo) override;
    bool StartProcesses(const IOtherLibraryInitTask& startTask, VObj::CArray<CProcessingMessage>& errors,
                        const VObj::CPtr<IWaitCallback>& waitCallback) override;
    int32_t QueryState() const override { return pool->IsIdle() ? 1 : 0; }
    void AddProcesses(int32_t count) override;
    void RemoveProcess() override { pool->RemoveWorker(); }
    int32_t GetProcessCount() const override { return pool->GetWorkerCount(); }
    VObj::CPtr<IBackgroundChannel> CreateQueueChannel(int32_t processCount) override;
    void SetSilenceLimit(int32_t milliseconds) override;
    void Stop() override { pool->Stop(); }

private:
    const std::shared_ptr<CWorkerPool> pool = CWorkerPool::Create();
    /// 0 until `Initialize`.
    int32_t firstCount = 0;
};

}  // namespace Kavari
