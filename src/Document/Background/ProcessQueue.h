#pragma once

#include <Kavari/IBackgroundExecutor.h>
#include <Kavari/PageIds.h>

namespace EngineTools {

/// Whoever waits for a task that runs on his thread.
class IProcessMessagesCallback {
public:
    virtual void ProcessMessages() = 0;
    virtual bool IsCancelled() = 0;

protected:
    ~IProcessMessagesCallback() = default;
};

}  // namespace EngineTools

namespace Kavari {

struct CQueuedPageTask {
    VObj::CPtr<IGenericTask> task;
    /// Unique within the queue.
    uint32_t taskId = 0;
    CPageId pageId;
};
using CQueuedPageTasks = VObj::CArray<CQueuedPageTask>;

struct CFailedPageTask {
    CQueuedPageTask task;
    CProcessingMessage error;
};

/// A place on a page that a task works on.
struct CProcessRect {
    int32_t kind = 0;
    VObj::CRect rect;
};
using CProcessRects = VObj::CMap<uint32_t, VObj::CArray<CProcessRect>>;

/// The tasks of a document's operations, each of which has a session. One queue runs them on the caller's thread, the
/// other one in worker processes.
///
/// Every task that was added comes back exactly once, unless its session is closed before. An unknown session is an
/// internal error. One thread at a time uses a queue.
class IBatchPagesProcessQueue : public virtual VObj::IObject {
public:
    static constexpr int32_t All = -1;

    /// The context, which may be null, is given to each of the session's tasks. Only in sessions for shared pages a
    /// page may have several tasks at a time.
    virtual int32_t OpenSession(VObj::CPtr<VObj::IObject> context, bool sharesPages) = 0;
    /// Drops what is left in it.
    virtual void CloseSession(int32_t session) = 0;
    /// False once it is closed, by whomever.
    virtual bool HasSession(int32_t session) const = 0;
    /// Answers the task's id.
    virtual uint32_t AddTask(int32_t session, VObj::CPtr<IGenericTask> task, CPageId page) = 0;

    /// Those that ran to their end, the oldest first. They may be other objects than those that were added.
    virtual CQueuedPageTasks TakeCompletedTasks(int32_t session, int32_t maximum) = 0;
    virtual VObj::CArray<CFailedPageTask> TakeFinishedTasks(int32_t session, int32_t maximum) = 0;
    /// Those that have not begun, or were cancelled.
    virtual CQueuedPageTasks GetQueuedTasks(int32_t session) = 0;
    /// Those that ran on the caller's thread while somebody cancelled. They don't run again.
    virtual CQueuedPageTasks TakeCancelledTasks(int32_t session) = 0;
    /// Also those that run elsewhere: none is at work there when this returns. Some may have completed instead. One
    /// that runs on the caller's thread ends with its session.
    virtual CQueuedPageTasks WithdrawQueuedTasks(int32_t session, const VObj::CPtr<IWaitCallback>& waitCallback) = 0;
    /// Those of the given ones that have not begun.
    virtual CQueuedPageTasks RemoveQueuedTasks(int32_t session, const VObj::CArray<uint32_t>& taskIds) = 0;

    /// Runs a task to its end, in the process's own queue, one of each session in turn. Does nothing when one runs.
    virtual void RunNextTask(EngineTools::IProcessMessagesCallback* callback) = 0;
    /// Puts a task that has not begun before all others; an unknown one changes nothing. A worker process of the task's
    /// own can only be had from the queue with worker processes.
    virtual void PrioritizeTask(uint32_t taskId, bool dedicate) = 0;

    /// Whether any session is busy with the page.
    virtual bool IsTaskRunning(CPageId page) const = 0;
    virtual bool IsSessionRunning(int32_t session) const = 0;
    virtual CRunningTaskInfo GetRunningTaskInfo(int32_t session) const = 0;
    virtual int32_t GetQueuedTaskCount(int32_t session) const = 0;
    /// What running tasks have reported since the last call, by task.
    virtual CProcessRects GetRunningTaskProgress(int32_t session) = 0;
    /// What belongs to no task.
    virtual VObj::CArray<CProcessingMessage> CollectMessages() = 0;
};

}  // namespace Kavari
