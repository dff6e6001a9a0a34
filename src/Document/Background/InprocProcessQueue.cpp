#include "Document/Background/InprocProcessQueue.h"

#include "Document/Background/ProcessRectAsExtraData.h"

#include <Kavari/ErrorText.h>

#include <VObj/Errors/Exceptions.h>

#include <algorithm>
#include <functional>

namespace Kavari {

using VObj::Verify;

namespace {

bool CanRun(const CQueuedPageTask& task) {
    return task.task->GetState() == TGenericTaskState::Created;
}

/// Takes the first ones, or all.
template <class Task>
VObj::CArray<Task> TakeFirst(std::deque<Task>& tasks, int32_t maximum) {
    const auto count = maximum == IBatchPagesProcessQueue::All ? std::ssize(tasks)
                                                               : std::min<std::ptrdiff_t>(maximum, std::ssize(tasks));
    VObj::CArray<Task> taken(std::move_iterator(tasks.begin()), std::move_iterator(tasks.begin() + count));
    tasks.erase(tasks.begin(), tasks.begin() + count);
    return taken;
}

/// The others stay, in their order.
template <class Condition>
CQueuedPageTasks TakeThose(std::deque<CQueuedPageTask>& tasks, const Condition& condition) {
    const auto taken = std::stable_partition(tasks.begin(), tasks.end(), std::not_fn(condition));
    CQueuedPageTasks those(taken, tasks.end());
    tasks.erase(taken, tasks.end());
    return those;
}

}  // namespace

class CBatchPagesInprocProcessQueue::CCallback final : public IGenericTaskCallback {
public:
    CCallback(CRun& currentRun, EngineTools::IProcessMessagesCallback* waitingCaller)
        : run(currentRun), caller(waitingCaller) {}

    void ProcessMessages() override {
        if (caller != nullptr) {
            caller->ProcessMessages();
        }
    }
    bool IsCancelled() override { return run.session->isClosed || (caller != nullptr && caller->IsCancelled()); }
    void SetProgress(int32_t percent) override { run.percent = percent; }
    void SetExtraData(VObj::CPtr<VObj::IObject> data) override {
        if (const auto place = VObj::As<CProcessRectAsExtraData>(data)) {
            run.rects.push_back(place->GetPlace());
        }
    }
    void OnTaskStarted() override {}
    void OnTaskPhase(bool) override {}
    void OnTaskFinished() override {}

private:
    CRun& run;
    EngineTools::IProcessMessagesCallback* const caller;
};

CBatchPagesInprocProcessQueue::CSession& CBatchPagesInprocProcessQueue::GetSession(int32_t id) const {
    Verify(HasSession(id));
    return *sessions[static_cast<std::size_t>(id)];
}

int32_t CBatchPagesInprocProcessQueue::OpenSession(VObj::CPtr<VObj::IObject> context, bool /*sharesPages*/) {
    auto place = std::ranges::find(sessions, nullptr);
    if (place == sessions.end()) {
        place = sessions.insert(sessions.end(), nullptr);
    }
    *place = std::make_shared<CSession>();
    (*place)->context = std::move(context);
    return static_cast<int32_t>(place - sessions.begin());
}

void CBatchPagesInprocProcessQueue::CloseSession(int32_t session) {
    GetSession(session).isClosed = true;
    const auto closed = std::exchange(sessions[static_cast<std::size_t>(session)], nullptr);
}

uint32_t CBatchPagesInprocProcessQueue::AddTask(int32_t session, VObj::CPtr<IGenericTask> task, CPageId page) {
    GetSession(session).queued.push_back({std::move(task), nextTaskId, page});
    return nextTaskId++;
}

CQueuedPageTasks CBatchPagesInprocProcessQueue::TakeCompletedTasks(int32_t session, int32_t maximum) {
    return TakeFirst(GetSession(session).completed, maximum);
}

VObj::CArray<CFailedPageTask> CBatchPagesInprocProcessQueue::TakeFinishedTasks(int32_t session, int32_t maximum) {
    return TakeFirst(GetSession(session).failed, maximum);
}

CQueuedPageTasks CBatchPagesInprocProcessQueue::GetQueuedTasks(int32_t session) {
    return TakeFirst(GetSession(session).queued, All);
}

CQueuedPageTasks CBatchPagesInprocProcessQueue::TakeCancelledTasks(int32_t session) {
    return TakeThose(GetSession(session).queued, std::not_fn(CanRun));
}

CQueuedPageTasks CBatchPagesInprocProcessQueue::WithdrawQueuedTasks(int32_t session, const VObj::CPtr<IWaitCallback>&) {
    return GetQueuedTasks(session);
}

CQueuedPageTasks CBatchPagesInprocProcessQueue::RemoveQueuedTasks(int32_t session,
                                                                  const VObj::CArray<uint32_t>& taskIds) {
    return TakeThose(GetSession(session).queued, [&](const CQueuedPageTask& task) {
        return std::ranges::find(taskIds, task.taskId) != taskIds.end();
    });
}

void CBatchPagesInprocProcessQueue::PrioritizeTask(uint32_t taskId, bool dedicate) {
    Verify(!dedicate);
    for (const auto& session : sessions) {
        if (session != nullptr) {
            std::deque<CQueuedPageTask>& queued = session->queued;
            const auto found = std::ranges::find(queued, taskId, &CQueuedPageTask::taskId);
            if (found != queued.end()) {
                std::rotate(queued.begin(), found, found + 1);
            }
        }
    }
}

std::shared_ptr<CBatchPagesInprocProcessQueue::CSession> CBatchPagesInprocProcessQueue::ChooseSession() {
    for (int32_t i = 1; i <= std::ssize(sessions); ++i) {
        const auto place = static_cast<int32_t>((lastSession + i) % std::ssize(sessions));
        const auto& session = sessions[static_cast<std::size_t>(place)];
        if (session != nullptr && std::ranges::any_of(session->queued, CanRun)) {
            lastSession = place;
            return session;
        }
    }
    lastSession = -1;
    return nullptr;
}

void CBatchPagesInprocProcessQueue::RunNextTask(EngineTools::IProcessMessagesCallback* callback) {
    if (running != nullptr) {
        return;
    }
    const std::shared_ptr<CSession> session = ChooseSession();
    if (session == nullptr) {
        return;
    }
    const auto next = std::ranges::find_if(session->queued, CanRun);
    CRun run{.session = session, .task = *next, .percent = 0, .rects = {}};
    session->queued.erase(next);
    running = &run;
    const VObj::CRollback ending([this] { running = nullptr; });
    Run(run, callback);
}

void CBatchPagesInprocProcessQueue::Run(CRun& run, EngineTools::IProcessMessagesCallback* caller) {
    CSession& session = *run.session;
    try {
        CCallback callback(run, caller);
        run.task.task->Run(session.context, callback);
        const TGenericTaskState state = run.task.task->GetState();
        Verify(state == TGenericTaskState::Done || state == TGenericTaskState::Cancelled);
        (state == TGenericTaskState::Done ? session.completed : session.queued).push_back(run.task);
    } catch (const std::exception& exception) {
        session.failed.push_back({run.task, MakeErrorText(exception)});
    }
}

CRunningTaskInfo CBatchPagesInprocProcessQueue::GetRunningTaskInfo(int32_t session) const {
    const CSession& asked = GetSession(session);
    CRunningTaskInfo info;
    if (IsSessionRunning(session)) {
        info.running.push_back({running->task.taskId, running->percent});
    }
    info.queuedCount = GetQueuedTaskCount(session);
    info.doneCount = static_cast<int32_t>(asked.completed.size() + asked.failed.size());
    return info;
}

int32_t CBatchPagesInprocProcessQueue::GetQueuedTaskCount(int32_t session) const {
    return static_cast<int32_t>(GetSession(session).queued.size());
}

CProcessRects CBatchPagesInprocProcessQueue::GetRunningTaskProgress(int32_t session) {
    GetSession(session);
    CProcessRects rects;
    if (IsSessionRunning(session)) {
        rects[running->task.taskId] = std::exchange(running->rects, {});
    }
    return rects;
}

}  // namespace Kavari
