#include "Background/WorkerPool.h"

#include "Background/Messages.h"

#include <unistd.h>

#include <algorithm>

namespace Kavari {

using namespace std::chrono_literals;

namespace {

/// How long a cancelled task, or a busy worker, is waited for.
constexpr CWorkerProcess::CTime Patience = 5s;

template <class T>
std::list<T> TakeFront(std::list<T>& items, int32_t maximum) {
    const bool isAll = maximum < 0 || static_cast<std::size_t>(maximum) >= items.size();
    std::list<T> taken;
    taken.splice(taken.end(), items, items.begin(), isAll ? items.end() : std::next(items.begin(), maximum));
    return taken;
}

std::size_t SizeOf(const std::list<CPoolTask>& tasks) {
    std::size_t size = 0;
    for (const CPoolTask& task : tasks) {
        size += task.bytes.size();
    }
    return size;
}

}  // namespace

std::shared_ptr<CWorkerPool> CWorkerPool::Create() {
    return {new CWorkerPool, [](CWorkerPool* pool) {
                if (!pool->IsForked()) {
                    pool->Stop();
                    delete pool;
                }
            }};
}

CWorkerPool::CLock CWorkerPool::Lock() const {
    return IsForked() ? CLock(mutex, std::defer_lock) : CLock(mutex);
}

void CWorkerPool::WakeKeepers() {
    if (!IsForked()) {
        changed.notify_all();
    }
}

void CWorkerPool::SetSilenceLimit(CWorkerProcess::CTime limit) {
    const CLock lock = Lock();
    silenceLimit = limit;
}

void CWorkerPool::SetTaskLimit(int32_t count) {
    const CLock lock = Lock();
    taskLimit = count;
}

void CWorkerPool::SetStartTask(VObj::CBytes bytes) {
    const CLock lock = Lock();
    startTask = std::move(bytes);
}

void CWorkerPool::AddWorkers(int32_t count) {
    const CLock lock = Lock();
    if (isStopped || IsForked()) {
        return;
    }
    std::erase_if(keepers, [](CKeeper& keeper) {
        if (keeper.work == EWork::Gone) {
            keeper.thread.join();
        }
        return keeper.work == EWork::Gone;
    });
    for (; count > 0; --count) {
        CKeeper& keeper = keepers.emplace_back();
        try {
            keeper.thread = std::thread([this, &keeper] { Keep(keeper); });
        } catch (...) {
            keepers.pop_back();
            throw;
        }
    }
}

void CWorkerPool::RemoveWorker() {
    const CLock lock = Lock();
    CKeeper* chosen = nullptr;
    for (CKeeper& keeper : keepers) {
        if (!keeper.isLeaving && (chosen == nullptr || (chosen->session && !keeper.session))) {
            chosen = &keeper;
        }
    }
    if (chosen != nullptr) {
        chosen->isLeaving = true;
        WakeKeepers();
    }
}

int32_t CWorkerPool::GetWorkerCount() const {
    const CLock lock = Lock();
    return static_cast<int32_t>(std::ranges::count(keepers, false, &CKeeper::isLeaving));
}

VObj::COptional<CProcessingMessage> CWorkerPool::AwaitStart(const CPatience& patience) {
    CLock lock = Lock();
    const auto isDecided = [this] {
        return failedStarts > 0 || std::ranges::count(keepers, EWork::Starting, &CKeeper::work) == 0;
    };
    if (!WaitUntil(isDecided, CWorkerProcess::CTime::max(), patience, lock)) {
        return MakeMessage(ERR_WORKER_NOT_AWAITED);
    }
    return failedStarts > 0 ? VObj::COptional(startFailure) : std::nullopt;
}

bool CWorkerPool::IsIdle() const {
    const CLock lock = Lock();
    const auto holdsClosed = [](const CKeeper& keeper) {
        return std::ranges::any_of(keeper.known, [](const CSession& session) { return session->isClosed; });
    };
    return runningCount == 0 && std::ranges::none_of(keepers, holdsClosed) &&
           std::ranges::all_of(sessions, [](const CSession& session) { return session->queued.empty(); });
}

void CWorkerPool::Stop() {
    if (IsForked()) {
        return;
    }
    CLock lock = Lock();
    isStopped = true;
    for (const CSession& session : sessions) {
        FailQueued(*session, MakeMessage(ERR_WORKERS_STOPPED));
        Halt(*session);
    }
    for (CKeeper& keeper : keepers) {
        keeper.isLeaving = true;
    }
    WakeKeepers();
    if (!ended.wait_for(lock, 2s, [this] {
            return std::ranges::all_of(keepers, [](const CKeeper& keeper) { return keeper.work == EWork::Gone; });
        })) {
        for (const CKeeper& keeper : keepers) {
            if (keeper.worker) {
                keeper.worker->Kill();
            }
        }
    }
    lock.unlock();
    for (CKeeper& keeper : keepers) {
        keeper.thread.join();
    }
    keepers.clear();
}

CWorkerPool::CSession CWorkerPool::OpenSession(std::shared_ptr<CPoolChannel> channel, VObj::CBytes opening) {
    auto session = std::make_shared<CPoolSession>();
    session->channel = std::move(channel);
    session->opening = std::move(opening);
    const CLock lock = Lock();
    session->id = ++lastSession;
    sessions.push_back(session);
    return session;
}

void CWorkerPool::CloseSession(const CSession& session) {
    if (IsForked()) {
        return;
    }
    CLock lock = Lock();
    session->isClosed = true;
    Halt(*session);
    std::erase(sessions, session);
    untakenSize -= SizeOf(session->completed);
    session->queued.clear();
    session->completed.clear();
    session->failed.clear();
    WakeKeepers();
    AwaitHalt(*session, {}, lock);
    const auto isForgotten = [&] {
        return std::ranges::none_of(keepers, [&](const CKeeper& keeper) { return keeper.known.contains(session); });
    };
    WaitUntil(isForgotten, Patience, {}, lock);
}

void CWorkerPool::AddTasks(CPoolSession& session, std::list<CPoolTask> tasks) {
    const CLock lock = Lock();
    session.queued.splice(session.queued.end(), std::move(tasks));
    if (isStopped || IsForked()) {
        FailQueued(session, MakeMessage(ERR_WORKERS_STOPPED));
    }
    WakeKeepers();
}

void CWorkerPool::AddFailure(CPoolSession& session, CPoolFailure failure) {
    const CLock lock = Lock();
    session.failed.push_back(std::move(failure));
}

std::list<CPoolTask> CWorkerPool::TakeCompleted(CPoolSession& session, int32_t maximum) {
    const CLock lock = Lock();
    std::list<CPoolTask> taken = TakeFront(session.completed, maximum);
    if (!taken.empty()) {
        untakenSize -= SizeOf(taken);
        WakeKeepers();
    }
    return taken;
}

std::list<CPoolFailure> CWorkerPool::TakeFailed(CPoolSession& session, int32_t maximum) {
    const CLock lock = Lock();
    return TakeFront(session.failed, maximum);
}

std::list<CPoolTask> CWorkerPool::TakeQueued(CPoolSession& session) {
    const CLock lock = Lock();
    return std::exchange(session.queued, {});
}

bool CWorkerPool::RemoveQueued(CPoolSession& session, uint32_t taskId) {
    const CLock lock = Lock();
    return std::erase_if(session.queued, [taskId](const CPoolTask& task) { return task.id == taskId; }) > 0;
}

std::list<CPoolTask> CWorkerPool::Withdraw(CPoolSession& session, const CPatience& patience) {
    if (IsForked()) {
        return TakeQueued(session);
    }
    CLock lock = Lock();
    Halt(session);
    AwaitHalt(session, patience, lock);
    session.isHalted = isStopped;
    return std::exchange(session.queued, {});
}

CWorkerPool::CStatus CWorkerPool::GetStatus(const CPoolSession& session) const {
    const CLock lock = Lock();
    CStatus status;
    for (const CKeeper& keeper : keepers) {
        if (keeper.session.get() == &session) {
            status.running.push_back({keeper.task.taskId, keeper.task.percent, {}});
        }
    }
    status.queuedCount = static_cast<int32_t>(session.queued.size());
    status.doneCount = static_cast<int32_t>(session.completed.size() + session.failed.size());
    return status;
}

VObj::CArray<CWorkerPool::CRunning> CWorkerPool::TakeExtraData(const CPoolSession& session) {
    const CLock lock = Lock();
    VObj::CArray<CRunning> running;
    for (CKeeper& keeper : keepers) {
        if (keeper.session.get() == &session) {
            running.push_back({keeper.task.taskId, keeper.task.percent, std::exchange(keeper.task.extraData, {})});
        }
    }
    return running;
}

void CWorkerPool::Prioritize(const CPoolChannel& channel, uint32_t taskId) {
    const CLock lock = Lock();
    for (const CSession& session : sessions) {
        std::list<CPoolTask>& queued = session->queued;
        const auto task = std::ranges::find(queued, taskId, &CPoolTask::id);
        if (session->channel.get() == &channel && task != queued.end()) {
            task->urgency = ++lastUrgency;
            queued.splice(queued.begin(), queued, task);
        }
    }
}

void CWorkerPool::AwaitShare(const CPoolChannel& channel) {
    if (IsForked()) {
        return;
    }
    CLock lock = Lock();
    WaitUntil([&channel] { return channel.runningCount <= channel.share; }, Patience, {}, lock);
}

VObj::CArray<CProcessingMessage> CWorkerPool::TakeWarnings(CPoolChannel& channel) {
    const CLock lock = Lock();
    const std::size_t seen = std::exchange(channel.seenWarnings, warnings.size());
    return {warnings.begin() + static_cast<std::ptrdiff_t>(seen), warnings.end()};
}

void CWorkerPool::Halt(CPoolSession& session) {
    session.isHalted = true;
    for (const CKeeper& keeper : keepers) {
        if (keeper.session.get() == &session && keeper.work == EWork::Task) {
            keeper.worker->Cancel();
        }
    }
}

void CWorkerPool::AwaitHalt(const CPoolSession& session, const CPatience& patience, CLock& lock) {
    const auto isOver = [&session] { return session.runningCount == 0; };
    if (!WaitUntil(isOver, Patience, patience, lock)) {
        for (const CKeeper& keeper : keepers) {
            if (keeper.session.get() == &session && keeper.worker) {
                keeper.worker->Kill();
            }
        }
        ended.wait(lock, isOver);
    }
}

template <class Condition>
bool CWorkerPool::WaitUntil(const Condition& condition, CWorkerProcess::CTime limit, const CPatience& patience,
                            CLock& lock) {
    constexpr CWorkerProcess::CTime step = 100ms;
    for (CWorkerProcess::CTime passed{0}; !ended.wait_for(lock, step, condition); passed += step) {
        if (passed >= limit) {
            return false;
        }
        if (patience) {
            lock.unlock();
            const bool isPatient = patience();
            lock.lock();
            passed += step;
            if (!isPatient) {
                return condition();
            }
        }
    }
    return true;
}

void CWorkerPool::FailQueued(CPoolSession& session, const CProcessingMessage& error) {
    for (const CPoolTask& task : std::exchange(session.queued, {})) {
        session.failed.push_back({task.id, error});
    }
}

}  // namespace Kavari
