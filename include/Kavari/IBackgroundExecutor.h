#pragma once

#include <Kavari/IKavariOptions.h>
#include <Kavari/IOtherLibraryInitTask.h>
#include <Kavari/IProcessingCallback.h>

#include <VObj/Base/Values.h>

/// Runs tasks in worker processes:
///
///     executor ("Kavari.BackgroundExecutor"), one for the process: the workers
///       channel, one for a document: its share of the workers
///         session, one for an operation: a context and its tasks
///
/// Every task that was added comes back exactly once: completed, with an error, or taken back. A worker that crashes,
/// hangs or is killed costs the one task that it was at, which is not tried again, and is replaced. Tasks that need
/// much memory (`IGenericTask::GetNeededMemory`) wait for each other.
///
/// Objects are stored when they are given and loaded when results are taken, both on the caller's thread. The executor
/// may be used from any thread; a channel with its sessions and controller by one at a time. They may outlive the
/// executor: then whatever they are given comes back with an error. So it does in a process that was forked from the
/// executor's own: that one needs an executor for itself.
namespace Kavari {

/// How a host wants workers to be started.
struct CWorkerStartInfo {
    bool isGiven = false;
    /// How many tasks may run at once; 0 for as many as there are workers.
    int32_t semaphoreCount = 0;
    // Not read.
    VObj::CUnicodeString firstText;
    VObj::CUnicodeString secondText;
};

struct CNumberedTask {
    VObj::CPtr<IGenericTask> task;
    /// Unique within the channel; the caller chooses it.
    uint32_t id = 0;
};

/// One that ended with an error, as it was added.
struct CFinishedTask {
    CNumberedTask task;
    CProcessingMessage error;
};

struct CRunningTaskInfo {
    struct CRunning {
        uint32_t id = 0;
        int32_t percent = 0;
    };
    VObj::CArray<CRunning> running;
    int32_t queuedCount = 0;
    /// Completed and failed ones that were not taken yet.
    int32_t doneCount = 0;
};

class IBackgroundSession : public virtual VObj::IObject {
public:
    /// All can be stored, or none is added. Does not wait.
    virtual void AddTasks(const VObj::CArray<CNumberedTask>& tasks) = 0;

    static constexpr int32_t All = -1;
    /// Those that ran to their end, the oldest first: new objects with the results. One that cannot be read counts as
    /// failed.
    virtual VObj::CArray<CNumberedTask> TakeCompletedTasks(int32_t maximum = All) = 0;
    /// Those that ended with an error.
    virtual VObj::CArray<CFinishedTask> TakeFinishedTasks(int32_t maximum = All) = 0;

    // These take tasks back, as they were added.

    /// Those that have not begun.
    virtual VObj::CArray<CNumberedTask> TakeQueuedTasks() = 0;
    /// Null when it has begun or is unknown.
    virtual VObj::CPtr<IGenericTask> RemoveQueuedTask(uint32_t id) = 0;
    /// Also cancels what runs. A task that does not end within five seconds loses its worker, so none of them is at
    /// work when this returns. Some may have completed instead. The callback, which may be null, is called meanwhile;
    /// when it gives up, the five seconds are over.
    virtual VObj::CArray<CNumberedTask> WithdrawQueuedTasks(const VObj::CPtr<IWaitCallback>& waitCallback) = 0;

    /// Everything from one moment.
    virtual CRunningTaskInfo GetRunningTaskInfo() const = 0;
    virtual int32_t GetQueuedTaskCount() const = 0;
    /// Whether a task runs.
    virtual bool IsRunning() const = 0;
    /// What running tasks have given to `SetExtraData` since the last call, by task.
    virtual VObj::CMap<uint32_t, VObj::CArray<VObj::CPtr<VObj::IObject>>> GetExtraData() = 0;
};

/// A document's share of the workers. It may be larger than their number.
class IProcessController : public virtual VObj::IObject {
public:
    virtual void SetProcessCount(int32_t count) = 0;
    virtual int32_t GetProcessCount() const = 0;
    /// Gives up a part of the share; false, and nothing done, when there is less. With `wait` it returns when no more
    /// tasks run than the rest allows, after five seconds in any case.
    virtual bool ReleaseProcesses(int32_t count, bool wait) = 0;
    /// Adds one to the share and puts the task before all others.
    virtual void DedicateProcess(uint32_t taskId) = 0;
    /// Undoes that; false when nothing was dedicated to the task.
    virtual bool ReleaseDedicatedProcess(uint32_t taskId) = 0;

    virtual int32_t GetRunningTaskCount() const = 0;
    /// Closes all sessions.
    virtual void LetGo() = 0;
    /// By how much more than the host, as by the command `nice`, the document's tasks yield to other processes; 0 at
    /// first. Holds for tasks that start from now on. Less than 0 takes rights that few hosts have, and is passed over
    /// without.
    virtual void SetNiceness(int32_t niceness) = 0;
};

class IBackgroundChannel : public virtual VObj::IObject {
public:
    /// Each worker runs the start task and loads the context, which may be null, before its first task of the session.
    virtual int32_t OpenSession(const VObj::IObject* context, const IOtherLibraryInitTask& startTask) = 0;
    /// Drops what is left and cancels what runs. Returns when no worker holds the context any longer; one that is at
    /// work for somebody else for more than five seconds lets go of it after its task.
    virtual void CloseSession(int32_t id) = 0;
    /// An unknown id is an internal error.
    virtual VObj::CPtr<IBackgroundSession> GetSession(int32_t id) = 0;
    /// Puts a queued task before all others of the document; an unknown id changes nothing.
    virtual void PrioritizeTask(uint32_t taskId) = 0;
    /// Warnings that belong to no task: workers that don't start.
    virtual VObj::CArray<CProcessingMessage> CollectMessages() = 0;
    virtual VObj::CPtr<IProcessController> GetProcessController() = 0;
};

class IBackgroundExecutor : public virtual VObj::IObject {
public:
    /// To be called once, first. The count is what `StartProcesses` starts.
    virtual void Initialize(int32_t processCount, const CWorkerStartInfo& startInfo) = 0;
    /// Starts the first workers. They and all later ones run the start task before anything else. True once that is
    /// done; false with an error for each problem, or when the callback, which may be null, gives up. The executor
    /// works on even then and tries again when there are tasks.
    virtual bool StartProcesses(const IOtherLibraryInitTask& startTask, VObj::CArray<CProcessingMessage>& errors,
                                const VObj::CPtr<IWaitCallback>& waitCallback) = 0;
    /// 1 when no task is queued or runs and no worker holds the context of a closed session, else 0.
    virtual int32_t QueryState() const = 0;
    // Both return at once.
    virtual void AddProcesses(int32_t count) = 0;
    /// An idle worker goes first, a busy one after its task. Does nothing when there is none.
    virtual void RemoveProcess() = 0;
    /// The workers wanted, also those that are still starting.
    virtual int32_t GetProcessCount() const = 0;
    virtual VObj::CPtr<IBackgroundChannel> CreateQueueChannel(int32_t processCount) = 0;
    /// How long a worker may give no sign of life; ten minutes at first.
    virtual void SetSilenceLimit(int32_t milliseconds) = 0;
    /// Ends all workers, whatever they do. What is queued, now and later, comes back with an error. The last one who
    /// lets go of the executor does the same.
    virtual void Stop() = 0;
};

}  // namespace Kavari
