#pragma once

#include "Background/WorkerProcess.h"

#include <condition_variable>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <set>
#include <thread>

/// The workers and what they have to do, as bytes. Each worker has a keeper, a thread of the host that starts it, gives
/// it tasks, waits for their end and buries it. Keepers sleep most of the time and touch no object.
///
/// One lock guards everything here. It is never held while a keeper waits for its worker.
namespace Kavari {

/// A document's share of the workers.
struct CPoolChannel {
    int32_t share = 0;
    int32_t niceness = 0;
    int32_t runningCount = 0;
    /// Tasks that the share was raised for.
    std::set<uint32_t> dedicated;
    /// How many of the pool's warnings it has had.
    std::size_t seenWarnings = 0;
};

struct CPoolTask {
    uint32_t id = 0;
    /// None once a worker has them.
    VObj::CBytes bytes;
    /// Above 0 for one that goes first; the latest has the highest.
    int32_t urgency = 0;
    /// See `IGenericTask::GetNeededMemory`.
    int64_t memory = 0;
};

struct CPoolFailure {
    uint32_t id = 0;
    CProcessingMessage error;
};

struct CPoolSession {
    int32_t id = 0;
    std::shared_ptr<CPoolChannel> channel;
    /// For `EFrame::OpenSession`.
    VObj::CBytes opening;

    /// Urgent ones first.
    std::list<CPoolTask> queued;
    std::list<CPoolTask> completed;
    std::list<CPoolFailure> failed;
    int32_t runningCount = 0;
    /// None of its tasks starts, and those at work are cancelled.
    bool isHalted = false;
    bool isClosed = false;
};

class CWorkerPool {
public:
    using CSession = std::shared_ptr<CPoolSession>;
    /// Lets some time pass; false when the caller is tired of waiting. May be empty.
    using CPatience = std::function<bool()>;

    /// What the last one lets go of is stopped. A forked process has none of the threads, so it leaves the workers
    /// alone and waits for none, and what it adds fails.
    static std::shared_ptr<CWorkerPool> Create();

    void SetSilenceLimit(CWorkerProcess::CTime limit);
    /// How many tasks run at once; 0 for no limit.
    void SetTaskLimit(int32_t count);
    /// What every worker gets first.
    void SetStartTask(VObj::CBytes bytes);
    void AddWorkers(int32_t count);
    void RemoveWorker();
    int32_t GetWorkerCount() const;
    /// Returns when all workers have started or one of them could not; answers why, or nothing.
    VObj::COptional<CProcessingMessage> AwaitStart(const CPatience& patience);
    bool IsIdle() const;
    /// Ends all workers. What is queued, now and later, fails.
    void Stop();

    CSession OpenSession(std::shared_ptr<CPoolChannel> channel, VObj::CBytes opening);
    /// See `IBackgroundChannel::CloseSession`.
    void CloseSession(const CSession& session);
    void AddTasks(CPoolSession& session, std::list<CPoolTask> tasks);
    void AddFailure(CPoolSession& session, CPoolFailure failure);
    std::list<CPoolTask> TakeCompleted(CPoolSession& session, int32_t maximum);
    std::list<CPoolFailure> TakeFailed(CPoolSession& session, int32_t maximum);
    std::list<CPoolTask> TakeQueued(CPoolSession& session);
    bool RemoveQueued(CPoolSession& session, uint32_t taskId);
    /// See `IBackgroundSession::WithdrawQueuedTasks`.
    std::list<CPoolTask> Withdraw(CPoolSession& session, const CPatience& patience);

    struct CRunning {
        uint32_t taskId = 0;
        int32_t percent = 0;
        VObj::CArray<VObj::CBytes> extraData;
    };
    struct CStatus {
        VObj::CArray<CRunning> running;
        int32_t queuedCount = 0;
        int32_t doneCount = 0;
    };
    CStatus GetStatus(const CPoolSession& session) const;
    /// Only what came since the last call.
    VObj::CArray<CRunning> TakeExtraData(const CPoolSession& session);

    void Prioritize(const CPoolChannel& channel, uint32_t taskId);
    /// Reads or changes a channel while nobody else does.
    template <class Action>
    auto WithChannel(CPoolChannel& channel, Action&& action) {
        const CLock lock = Lock();
        WakeKeepers();
        return action(channel);
    }
    /// Returns when no more tasks of the channel run than its share allows, after five seconds in any case.
    void AwaitShare(const CPoolChannel& channel);
    VObj::CArray<CProcessingMessage> TakeWarnings(CPoolChannel& channel);

private:
    using CLock = std::unique_lock<std::mutex>;
    enum class EWork { Starting, Idle, Sending, Task, Gone };

    struct CKeeper {
        std::thread thread;
        /// Only the keeper sets it, under the lock; then others may cancel and kill.
        std::unique_ptr<CWorkerProcess> worker;
        EWork work = EWork::Starting;
        bool isLeaving = false;
        /// Whose context the worker holds.
        std::set<CSession> known;
        /// Of the task at work; null without one.
        CSession session;
        CRunning task;
    };

    const pid_t owner = getpid();
    const VObj::CString program = CWorkerProcess::FindProgram();
    mutable std::mutex mutex;
    /// Wakes keepers: there may be something to do.
    std::condition_variable changed;
    /// Wakes callers: a start, a task or a worker has ended.
    std::condition_variable ended;

    std::list<CKeeper> keepers;
    VObj::CArray<CSession> sessions;
    VObj::CBytes startTask;
    CWorkerProcess::CTime silenceLimit = std::chrono::minutes(10);
    int32_t taskLimit = 0;
    int32_t runningCount = 0;
    /// What the running tasks need, as far as they say so.
    int64_t runningMemory = 0;
    int32_t lastSession = 0;
    int32_t lastUrgency = 0;
    /// The bytes of results that nobody has taken yet.
    std::size_t untakenSize = 0;
    bool isStopped = false;
    /// In a row.
    int32_t failedStarts = 0;
    CProcessingMessage startFailure;
    VObj::CArray<CProcessingMessage> warnings;

    // The callers' side, WorkerPool.cpp

    bool IsForked() const { return getpid() != owner; }
    /// A forked process has it without locking: a keeper may have had the lock when the process was forked, and would
    /// never give it back there.
    CLock Lock() const;
    void WakeKeepers();
    void Halt(CPoolSession& session);
    /// Waits for the end of the halted tasks and ends them after five seconds.
    void AwaitHalt(const CPoolSession& session, const CPatience& patience, CLock& lock);
    template <class Condition>
    bool WaitUntil(const Condition& condition, CWorkerProcess::CTime limit, const CPatience& patience, CLock& lock);
    void FailQueued(CPoolSession& session, const CProcessingMessage& error);

    // The keepers' side, WorkerKeepers.cpp

    void Keep(CKeeper& keeper);
    void Start(CKeeper& keeper, CLock& lock);
    void OnStartFailed(const CKeeper& keeper, const CProcessingMessage& reason, CLock& lock);
    bool CloseContext(CKeeper& keeper, CLock& lock);
    bool HasMemoryFor(const CPoolTask& task) const;
    CSession Choose(const CKeeper& keeper) const;
    void RunTask(CKeeper& keeper, const CSession& session, CLock& lock);
    bool Converse(CKeeper& keeper, VObj::CBytes task, CFrame& answer, CLock& lock);
    void TakeBack(CPoolSession& session, uint32_t taskId);
    CProcessingMessage End(CKeeper& keeper, CLock& lock);
};

}  // namespace Kavari
