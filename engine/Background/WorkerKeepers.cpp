#include "Background/Messages.h"
#include "Background/WorkerPool.h"

#include <Kavari/ErrorText.h>
#include <Kavari/IGenericTask.h>

#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <tuple>

namespace Kavari {

using namespace std::chrono_literals;

namespace {

constexpr CWorkerProcess::CTime StartLimit = 1min;
constexpr CWorkerProcess::CTime PauseAfterFailure = 200ms;
constexpr int32_t MostFailedStarts = 3;
constexpr std::size_t MostUntaken = std::size_t{256} << 20;

/// The host's signal handlers are not for keepers.
void BlockSignals() {
    sigset_t all;
    sigfillset(&all);
    pthread_sigmask(SIG_BLOCK, &all, nullptr);
}

CProcessingMessage UnpackError(const VObj::CBytes& bytes) {
    CProcessingMessage error;
    try {
        VObj::CMemoryFile file(bytes, u"an error of a background process");
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        SerializeErrorText(archive, error);
    } catch (const std::exception& exception) {
        error = MakeErrorText(exception);
    }
    return error;
}

bool IsAnswer(EFrame kind) {
    return kind == EFrame::Ready || kind == EFrame::Closed || kind == EFrame::Done || kind == EFrame::Failed;
}

}  // namespace

void CWorkerPool::Keep(CKeeper& keeper) {
    BlockSignals();
    CLock lock(mutex);
    while (!keeper.isLeaving) {
        if (!keeper.worker || !keeper.worker->IsAlive()) {
            Start(keeper, lock);
        } else if (CloseContext(keeper, lock)) {
            // there may be more of them
        } else if (const CSession session = Choose(keeper)) {
            RunTask(keeper, session, lock);
        } else {
            changed.wait(lock);
        }
    }
    End(keeper, lock);
    keeper.work = EWork::Gone;
    changed.notify_all();  // another one must do what this one was woken for
    ended.notify_all();
}

void CWorkerPool::Start(CKeeper& keeper, CLock& lock) {
    End(keeper, lock);
    const VObj::CBytes start = startTask;
    lock.unlock();
    auto worker = std::make_unique<CWorkerProcess>(program);
    lock.lock();
    keeper.worker = std::move(worker);
    if (keeper.isLeaving) {
        return;
    }
    lock.unlock();
    CFrame frame;
    bool isThere = keeper.worker->IsAlive() && keeper.worker->Send(EFrame::Start, 0, start);
    while (isThere && !IsAnswer(frame.kind)) {
        isThere = keeper.worker->Receive(StartLimit, frame);
    }
    lock.lock();
    if (isThere && frame.kind == EFrame::Ready) {
        keeper.work = EWork::Idle;
        failedStarts = 0;
        ended.notify_all();
        return;
    }
    const CProcessingMessage reason = End(keeper, lock);
    OnStartFailed(keeper, isThere ? UnpackError(frame.bytes) : reason, lock);
}

void CWorkerPool::OnStartFailed(const CKeeper& keeper, const CProcessingMessage& reason, CLock& lock) {
    startFailure = MakeMessage(ERR_WORKER_NOT_STARTED, reason.text);
    if (++failedStarts == 1) {
        warnings.push_back(startFailure);
        warnings.back().kind = EMessageKind::Warning;
    }
    if (failedStarts >= MostFailedStarts &&
        std::ranges::all_of(keepers, [](const CKeeper& other) { return other.worker == nullptr; })) {
        for (const CSession& session : sessions) {
            FailQueued(*session, startFailure);
        }
    }
    ended.notify_all();
    changed.wait_for(lock, PauseAfterFailure, [&keeper] { return keeper.isLeaving; });
    changed.wait(lock, [&] {
        return keeper.isLeaving ||
               std::ranges::any_of(sessions, [](const CSession& session) { return !session->queued.empty(); });
    });
}

/// Answers whether there was one to close.
bool CWorkerPool::CloseContext(CKeeper& keeper, CLock& lock) {
    const auto closed = std::ranges::find_if(keeper.known, [](const CSession& session) { return session->isClosed; });
    if (closed == keeper.known.end()) {
        return false;
    }
    lock.unlock();
    CFrame frame;
    const bool isAlive =
        keeper.worker->Send(EFrame::CloseSession, (*closed)->id, {}) && keeper.worker->Receive(StartLimit, frame);
    lock.lock();
    if (isAlive) {
        keeper.known.erase(closed);
    } else {
        End(keeper, lock);
    }
    ended.notify_all();
    return true;
}

/// A large task waits while it and those at work would take more than half of the machine's memory.
bool CWorkerPool::HasMemoryFor(const CPoolTask& task) const {
    static const int64_t limit = int64_t{sysconf(_SC_PHYS_PAGES)} * sysconf(_SC_PAGESIZE) / 2;
    return task.memory == 0 || runningMemory == 0 || runningMemory + task.memory <= limit;
}

/// Urgent tasks go first, then the session with the fewest at work, and of equals one that the worker knows.
CWorkerPool::CSession CWorkerPool::Choose(const CKeeper& keeper) const {
    if ((taskLimit > 0 && runningCount >= taskLimit) || untakenSize > MostUntaken) {
        return nullptr;
    }
    const auto rank = [&keeper](const CSession& session) {
        return std::tuple(-session->queued.front().urgency, session->runningCount, !keeper.known.contains(session));
    };
    CSession best;
    for (const CSession& session : sessions) {
        if (!session->queued.empty() && !session->isHalted &&
            session->channel->runningCount < session->channel->share && HasMemoryFor(session->queued.front()) &&
            (!best || rank(session) < rank(best))) {
            best = session;
        }
    }
    return best;
}

void CWorkerPool::RunTask(CKeeper& keeper, const CSession& session, CLock& lock) {
    if (!keeper.worker->SetNiceness(session->channel->niceness)) {
        End(keeper, lock);
        return;
    }
    CPoolTask task = std::move(session->queued.front());
    session->queued.pop_front();
    keeper.session = session;
    keeper.task = {task.id, 0, {}};
    const auto count = [&](int32_t difference) {
        runningCount += difference;
        if (task.memory > 0) {
            runningMemory += difference * task.memory;
            changed.notify_all();  // others may have waited for it, or behind it
        }
        session->runningCount += difference;
        session->channel->runningCount += difference;
    };
    count(1);
    CFrame answer;
    VObj::COptional<CProcessingMessage> error;
    bool isCancelled = true;  // as every killed one, if that was wanted
    if (Converse(keeper, std::move(task.bytes), answer, lock)) {
        isCancelled = answer.value == static_cast<int32_t>(TGenericTaskState::Cancelled);
        if (answer.kind != EFrame::Done) {
            error = UnpackError(answer.bytes);
        }
    } else {
        error = End(keeper, lock);
    }
    count(-1);
    keeper.session = nullptr;
    if (isCancelled && session->isHalted) {
        TakeBack(*session, task.id);
    } else if (error) {
        session->failed.push_back({task.id, std::move(*error)});
    } else if (!session->isClosed) {
        untakenSize += answer.bytes.size();
        session->completed.push_back({task.id, std::move(answer.bytes)});
    }
    ended.notify_all();
}

/// Answers whether the worker lives to give the answer.
bool CWorkerPool::Converse(CKeeper& keeper, VObj::CBytes task, CFrame& answer, CLock& lock) {
    CWorkerProcess& worker = *keeper.worker;
    const CPoolSession& session = *keeper.session;
    const bool isNew = keeper.known.insert(keeper.session).second;
    keeper.work = EWork::Sending;
    lock.unlock();
    bool isAlive = (!isNew || worker.Send(EFrame::OpenSession, session.id, session.opening)) &&
                   worker.Send(EFrame::Task, session.id, task);
    task = {};
    lock.lock();
    keeper.work = EWork::Task;
    if (session.isHalted) {
        worker.Cancel();
    }
    while (isAlive && !IsAnswer(answer.kind)) {
        const CWorkerProcess::CTime limit = silenceLimit;
        lock.unlock();
        isAlive = worker.Receive(limit, answer);
        lock.lock();
        if (isAlive && answer.kind == EFrame::Progress) {
            keeper.task.percent = answer.value;
        } else if (isAlive && answer.kind == EFrame::Extra) {
            keeper.task.extraData.push_back(std::move(answer.bytes));
        }
    }
    keeper.work = EWork::Idle;
    return isAlive;
}

void CWorkerPool::TakeBack(CPoolSession& session, uint32_t taskId) {
    session.queued.push_back({taskId, {}, 0});
    if (isStopped) {
        FailQueued(session, MakeMessage(ERR_WORKERS_STOPPED));
    }
}

/// Answers what the worker died of.
CProcessingMessage CWorkerPool::End(CKeeper& keeper, CLock& lock) {
    const std::unique_ptr<CWorkerProcess> worker = std::move(keeper.worker);
    keeper.work = EWork::Starting;
    if (!worker) {
        return {};
    }
    lock.unlock();
    CProcessingMessage reason = worker->End();
    lock.lock();
    keeper.known.clear();
    changed.notify_all();  // another one may take its place meanwhile
    ended.notify_all();
    return reason;
}

}  // namespace Kavari
