#include "Background/Executor.h"

#include <Kavari/ErrorText.h>

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {

using VObj::Verify;

namespace {

/// A wait callback that fails ends the waiting.
CWorkerPool::CPatience PatienceOf(const VObj::CPtr<IWaitCallback>& callback) {
    if (!callback) {
        return {};
    }
    return [callback] {
        bool isPatient = false;
        VObj::WarnAndContinue([&] { isPatient = callback->OnWait(100); });
        return isPatient;
    };
}

}  // namespace

void CBackgroundSession::AddTasks(const VObj::CArray<CNumberedTask>& tasks) {
    std::list<CPoolTask> packed;
    VObj::CMap<uint32_t, VObj::CPtr<IGenericTask>> added;
    for (const auto& [task, id] : tasks) {
        Verify(!submitted.contains(id) && added.emplace(id, task).second);
        packed.push_back({id, PackObject(&*task), 0, task->GetNeededMemory()});
    }
    submitted.merge(added);
    pool->AddTasks(*session, std::move(packed));
}

VObj::CArray<CNumberedTask> CBackgroundSession::TakeCompletedTasks(int32_t maximum) {
    VObj::CArray<CNumberedTask> completed;
    for (CPoolTask& task : pool->TakeCompleted(*session, maximum)) {
        try {
            auto result = UnpackObject<IGenericTask>(std::move(task.bytes), u"the result of a background task");
            Verify(static_cast<bool>(result));
            completed.push_back({std::move(result), task.id});
            submitted.erase(task.id);
        } catch (const std::exception& exception) {
            pool->AddFailure(*session, {task.id, MakeErrorText(exception)});
        }
    }
    return completed;
}

VObj::CArray<CFinishedTask> CBackgroundSession::TakeFinishedTasks(int32_t maximum) {
    VObj::CArray<CFinishedTask> finished;
    for (CPoolFailure& failure : pool->TakeFailed(*session, maximum)) {
        finished.push_back({{TakeSubmitted(failure.id), failure.id}, std::move(failure.error)});
    }
    return finished;
}

VObj::CArray<CNumberedTask> CBackgroundSession::TakeQueuedTasks() {
    return TakeSubmitted(pool->TakeQueued(*session));
}

VObj::CPtr<IGenericTask> CBackgroundSession::RemoveQueuedTask(uint32_t id) {
    return pool->RemoveQueued(*session, id) ? TakeSubmitted(id) : nullptr;
}

VObj::CArray<CNumberedTask> CBackgroundSession::WithdrawQueuedTasks(const VObj::CPtr<IWaitCallback>& waitCallback) {
    return TakeSubmitted(pool->Withdraw(*session, PatienceOf(waitCallback)));
}

CRunningTaskInfo CBackgroundSession::GetRunningTaskInfo() const {
    const CWorkerPool::CStatus status = pool->GetStatus(*session);
    CRunningTaskInfo info{{}, status.queuedCount, status.doneCount};
    for (const CWorkerPool::CRunning& task : status.running) {
        info.running.push_back({task.taskId, task.percent});
    }
    return info;
}

VObj::CMap<uint32_t, VObj::CArray<VObj::CPtr<VObj::IObject>>> CBackgroundSession::GetExtraData() {
    VObj::CMap<uint32_t, VObj::CArray<VObj::CPtr<VObj::IObject>>> objects;
    for (CWorkerPool::CRunning& task : pool->TakeExtraData(*session)) {
        for (VObj::CBytes& bytes : task.extraData) {
            objects[task.taskId].push_back(
                UnpackObject<VObj::IObject>(std::move(bytes), u"what a background task says of itself"));
        }
    }
    return objects;
}

void CBackgroundSession::Close() {
    pool->CloseSession(session);
    submitted.clear();
}

VObj::CPtr<IGenericTask> CBackgroundSession::TakeSubmitted(uint32_t id) {
    const auto found = submitted.find(id);
    Verify(found != submitted.end());
    VObj::CPtr<IGenericTask> task = std::move(found->second);
    submitted.erase(found);
    return task;
}

VObj::CArray<CNumberedTask> CBackgroundSession::TakeSubmitted(const std::list<CPoolTask>& tasks) {
    VObj::CArray<CNumberedTask> taken;
    for (const CPoolTask& task : tasks) {
        taken.push_back({TakeSubmitted(task.id), task.id});
    }
    return taken;
}

CBackgroundChannel::CBackgroundChannel(std::shared_ptr<CWorkerPool> workerPool, int32_t share)
    : pool(std::move(workerPool)) {
    channel->share = share;
    pool->TakeWarnings(*channel);  // what was before is not for this one
}

int32_t CBackgroundChannel::OpenSession(const VObj::IObject* context, const IOtherLibraryInitTask& startTask) {
    VObj::CBytes opening = StoredBy([&](VObj::CArchive& archive) {
        archive.Store(VObj::StoredBytes(startTask));
        archive.WriteObject(context);
    });
    const CWorkerPool::CSession session = pool->OpenSession(channel, std::move(opening));
    sessions.emplace(session->id, VObj::Make<CBackgroundSession>(pool, session));
    return session->id;
}

void CBackgroundChannel::CloseSession(int32_t id) {
    const auto found = sessions.find(id);
    Verify(found != sessions.end());
    const VObj::CPtr<CBackgroundSession> session = std::move(found->second);
    sessions.erase(found);
    session->Close();
}

VObj::CPtr<IBackgroundSession> CBackgroundChannel::GetSession(int32_t id) {
    const auto found = sessions.find(id);
    Verify(found != sessions.end());
    return found->second;
}

void CBackgroundChannel::SetProcessCount(int32_t count) {
    Verify(count >= 0);
    pool->WithChannel(*channel, [count](CPoolChannel& own) { own.share = count; });
}

int32_t CBackgroundChannel::GetProcessCount() const {
    return pool->WithChannel(*channel, [](const CPoolChannel& own) { return own.share; });
}

bool CBackgroundChannel::ReleaseProcesses(int32_t count, bool wait) {
    Verify(count >= 0);
    const bool isReleased = pool->WithChannel(*channel, [count](CPoolChannel& own) {
        const bool isEnough = own.share >= count;
        own.share -= isEnough ? count : 0;
        return isEnough;
    });
    if (isReleased && wait) {
        pool->AwaitShare(*channel);
    }
    return isReleased;
}

void CBackgroundChannel::DedicateProcess(uint32_t taskId) {
    pool->Prioritize(*channel, taskId);  // before the worker is there, or that takes another task
    pool->WithChannel(*channel,
                      [taskId](CPoolChannel& own) { own.share += own.dedicated.insert(taskId).second ? 1 : 0; });
}

bool CBackgroundChannel::ReleaseDedicatedProcess(uint32_t taskId) {
    return pool->WithChannel(*channel, [taskId](CPoolChannel& own) {
        const bool isKnown = own.dedicated.erase(taskId) > 0;
        own.share -= isKnown && own.share > 0 ? 1 : 0;
        return isKnown;
    });
}

int32_t CBackgroundChannel::GetRunningTaskCount() const {
    return pool->WithChannel(*channel, [](const CPoolChannel& own) { return own.runningCount; });
}

void CBackgroundChannel::LetGo() {
    while (!sessions.empty()) {
        CloseSession(sessions.begin()->first);
    }
}

void CBackgroundChannel::SetNiceness(int32_t niceness) {
    pool->WithChannel(*channel, [niceness](CPoolChannel& own) { own.niceness = niceness; });
}

void CBackgroundExecutor::Initialize(int32_t processCount, const CWorkerStartInfo& startInfo) {
    Verify(firstCount == 0 && processCount > 0);
    firstCount = processCount;
    pool->SetTaskLimit(startInfo.isGiven ? startInfo.semaphoreCount : 0);
}

bool CBackgroundExecutor::StartProcesses(const IOtherLibraryInitTask& startTask,
                                         VObj::CArray<CProcessingMessage>& errors,
                                         const VObj::CPtr<IWaitCallback>& waitCallback) {
    Verify(firstCount > 0 && pool->GetWorkerCount() == 0);
    pool->SetStartTask(VObj::StoredBytes(startTask));
    pool->AddWorkers(firstCount);
    errors.clear();
    if (auto problem = pool->AwaitStart(PatienceOf(waitCallback))) {
        errors.push_back(std::move(*problem));
    }
    return errors.empty();
}

void CBackgroundExecutor::AddProcesses(int32_t count) {
    Verify(count >= 0);
    pool->AddWorkers(count);
}

VObj::CPtr<IBackgroundChannel> CBackgroundExecutor::CreateQueueChannel(int32_t processCount) {
    Verify(processCount >= 0);
    return VObj::Make<CBackgroundChannel>(pool, processCount);
}

void CBackgroundExecutor::SetSilenceLimit(int32_t milliseconds) {
    pool->SetSilenceLimit(CWorkerProcess::CTime(milliseconds));
}

}  // namespace Kavari
