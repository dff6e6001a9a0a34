/*
 * Hands a document's page tasks to a channel of a background executor and keeps books on them, so
 * that each one that comes back can be matched with its page. AddTask enters a task in `submitted`
 * under a number of its own and counts it in `pages`. The methods that fetch tasks go through
 * TakeBack, which undoes both entries and settles the worker process that the task may have had to
 * itself. CloseSession does the same for tasks that nobody fetched. Alongside, the queue counts
 * the workers that it has added or has spare, so that the destructor can remove that many again.
 */
#include "Document/Background/OutprocProcessQueue.h"

#include "Document/Background/BackgroundProcessesManager.h"
#include "Document/Background/ProcessRectAsExtraData.h"

#include <VObj/Errors/Exceptions.h>

#include <algorithm>

namespace Kavari {

using VObj::Verify;

// `manager` is declared before the other members and is set by the time Connect runs, which
// reaches it again through AddMissingProcesses.
CBatchPagesOutprocProcessQueue::CBatchPagesOutprocProcessQueue() : manager(GetBackgroundProcessesManager()) {
    Connect(manager->GetExecutor(), manager->GetRequestedProcessCount());
}

CBatchPagesOutprocProcessQueue::~CBatchPagesOutprocProcessQueue() {
    // An exception that left a destructor would end the program.
    VObj::WarnAndContinue([this] {
        controller->ReleaseProcesses(controller->GetProcessCount(), true);
        LetGo();
        // LetGo has removed the processes that tasks still had to themselves, and these are in
        // neither count. With 3 added, 1 spare and 1 dedicated process, LetGo removes one and this
        // loop four.
        for (int32_t left = addedProcesses + spareProcesses; left > 0; --left) {
            executor->RemoveProcess();
        }
    });
}

// The niceness is set again because a new controller doesn't know what SetNiceness was told
// earlier. Both counts are about workers of the executor that is being taken, so they start at 0,
// and they must do so before AddMissingProcesses adds to them.
void CBatchPagesOutprocProcessQueue::Connect(VObj::CPtr<IBackgroundExecutor> newExecutor, int32_t share) {
    channel = newExecutor->CreateQueueChannel(share);
    controller = channel->GetProcessController();
    controller->SetNiceness(niceness);
    executor = std::move(newExecutor);
    addedProcesses = 0;
    spareProcesses = 0;
    AddMissingProcesses();
}

/// Other documents end theirs when they close.
void CBatchPagesOutprocProcessQueue::AddMissingProcesses() {
    // With 8 wanted and 5 there, 3 are added and remembered for the destructor. With 4 wanted and
    // 6 there the difference is -2, and nothing is ended here.
    const int32_t missing = manager->GetRequestedProcessCount() - executor->GetProcessCount();
    if (missing > 0) {
        executor->AddProcesses(missing);
        addedProcesses += missing;
    }
}

int32_t CBatchPagesOutprocProcessQueue::OpenSession(VObj::CPtr<VObj::IObject> context, bool sharesPages) {
    // The workers may have been stopped since, or this process forked from the one that has them.
    VObj::CPtr<IBackgroundExecutor> current = manager->GetExecutor();
    // Open sessions and their tasks belong to the present channel, so the executor is exchanged
    // only when there are none. The share is read from the old controller before Connect replaces
    // it, so a count that was set for the document carries over.
    if (current != executor && sessions.empty()) {
        Connect(std::move(current), controller->GetProcessCount());
    } else {
        AddMissingProcesses();
    }
    const int32_t session = channel->OpenSession(context.Get(), *CreateWorkerStartTask(nullptr, nullptr));
    sessions[session] = sharesPages;
    return session;
}

void CBatchPagesOutprocProcessQueue::CloseSession(int32_t session) {
    sessions.erase(session);
    for (auto task = submitted.begin(); task != submitted.end();) {
        // Taken first, because Forget erases the element that `task` points to. For the same
        // reason the process is released before Forget: its argument is read from that element.
        const auto next = std::next(task);
        if (task->second.session == session) {
            ReleaseDedicatedProcess(task->first, EDedicated::Ends);
            Forget(task);
        }
        task = next;
    }
    channel->CloseSession(session);
}

uint32_t CBatchPagesOutprocProcessQueue::AddTask(int32_t session, VObj::CPtr<IGenericTask> task, CPageId page) {
    const auto own = sessions.find(session);
    Verify(own != sessions.end());
    const bool isShared = own->second;
    const auto busy = pages.find(page);
    // A page may have several tasks at once only if all of them come from sessions that share
    // pages. A page with two shared tasks takes a third from such a session, but a task from a
    // session that doesn't share fails here.
    Verify(busy == pages.end() || (isShared && busy->second.isShared));
    // Counted for the whole queue and not by session, as `submitted` and `dedicated` are looked up
    // by this number alone.
    const uint32_t id = nextTaskId++;
    // The books are written after the channel has the task. If this throws, the page doesn't count
    // as busy.
    channel->GetSession(session)->AddTasks({{std::move(task), id}});
    submitted[id] = {session, page};
    CPageTasks& tasks = pages[page];
    tasks.isShared = isShared;
    ++tasks.count;
    return id;
}

// Relies on AddTask having counted the page of each submitted task. With two shared tasks on a
// page, the first call lowers the count to 1 and the second erases the entry, whereupon
// IsTaskRunning says no. The iterator is invalid afterwards.
void CBatchPagesOutprocProcessQueue::Forget(VObj::CMap<uint32_t, CSubmittedTask>::iterator task) {
    const auto page = pages.find(task->second.page);
    if (--page->second.count == 0) {
        pages.erase(page);
    }
    submitted.erase(task);
}

// May be called for any task: the erasing finds nothing when the task had no process to itself,
// and then nothing happens. Otherwise the process goes back to the controller and is either
// removed from the executor or counted as spare for PrioritizeTask.
void CBatchPagesOutprocProcessQueue::ReleaseDedicatedProcess(uint32_t taskId, EDedicated ownProcess) {
    if (dedicated.erase(taskId) > 0) {
        controller->ReleaseDedicatedProcess(taskId);
        if (ownProcess == EDedicated::Ends) {
            executor->RemoveProcess();
        } else {
            ++spareProcesses;
        }
    }
}

CQueuedPageTask CBatchPagesOutprocProcessQueue::TakeBack(const CNumberedTask& task, EDedicated ownProcess) {
    const auto found = submitted.find(task.id);
    Verify(found != submitted.end());
    // Copied before Forget erases the record that holds the page. A number that is unknown, or was
    // taken back before, has failed the check above.
    const CQueuedPageTask taken{task.task, task.id, found->second.page};
    Forget(found);
    ReleaseDedicatedProcess(task.id, ownProcess);
    return taken;
}

CQueuedPageTasks CBatchPagesOutprocProcessQueue::TakeBack(const VObj::CArray<CNumberedTask>& tasks,
                                                          EDedicated ownProcess) {
    CQueuedPageTasks taken;
    std::ranges::transform(tasks, std::back_inserter(taken),
                           [&](const CNumberedTask& task) { return TakeBack(task, ownProcess); });
    return taken;
}

CQueuedPageTasks CBatchPagesOutprocProcessQueue::TakeCompletedTasks(int32_t session, int32_t maximum) {
    return TakeBack(channel->GetSession(session)->TakeCompletedTasks(maximum), EDedicated::Ends);
}

VObj::CArray<CFailedPageTask> CBatchPagesOutprocProcessQueue::TakeFinishedTasks(int32_t session, int32_t maximum) {
    VObj::CArray<CFailedPageTask> taken;
    for (const CFinishedTask& failed : channel->GetSession(session)->TakeFinishedTasks(maximum)) {
        taken.push_back({TakeBack(failed.task, EDedicated::Ends), failed.error});
    }
    return taken;
}

// The tasks are not just listed but leave the books, and their pages become free. One that is to
// run after all has to go through AddTask again and gets a new number.
CQueuedPageTasks CBatchPagesOutprocProcessQueue::GetQueuedTasks(int32_t session) {
    return TakeBack(channel->GetSession(session)->TakeQueuedTasks(), EDedicated::Stays);
}

CQueuedPageTasks CBatchPagesOutprocProcessQueue::WithdrawQueuedTasks(int32_t session,
                                                                     const VObj::CPtr<IWaitCallback>& waitCallback) {
    return TakeBack(channel->GetSession(session)->WithdrawQueuedTasks(waitCallback), EDedicated::Ends);
}

CQueuedPageTasks CBatchPagesOutprocProcessQueue::RemoveQueuedTasks(int32_t session,
                                                                   const VObj::CArray<uint32_t>& taskIds) {
    CQueuedPageTasks removed;
    for (const uint32_t id : taskIds) {
        // Null for a task that the channel doesn't hand out; it stays in the books and is left out
        // of the result. Of 5, 6 and 7, with null for 6, two come back.
        if (auto task = channel->GetSession(session)->RemoveQueuedTask(id)) {
            removed.push_back(TakeBack({std::move(task), id}, EDedicated::Ends));
        }
    }
    return removed;
}

void CBatchPagesOutprocProcessQueue::PrioritizeTask(uint32_t taskId, bool dedicate) {
    channel->PrioritizeTask(taskId);
    // The insertion comes last, so a task is marked only when it is still submitted and a process
    // is wanted for it, and a second call for the same task doesn't take another process. With one
    // spare process, the first task uses it up and the next has one added.
    if (dedicate && submitted.contains(taskId) && dedicated.insert(taskId).second) {
        if (spareProcesses > 0) {
            --spareProcesses;
        } else {
            executor->AddProcesses(1);
        }
        controller->DedicateProcess(taskId);
    }
}

void CBatchPagesOutprocProcessQueue::LetGo() {
    // CloseSession erases the session from the map, so the first one is looked up anew each time
    // instead of iterating.
    while (!sessions.empty()) {
        CloseSession(sessions.begin()->first);
    }
}

void CBatchPagesOutprocProcessQueue::SetNiceness(int32_t newNiceness) {
    niceness = newNiceness;
    controller->SetNiceness(niceness);
}

CRunningTaskInfo CBatchPagesOutprocProcessQueue::GetRunningTaskInfo(int32_t session) const {
    return channel->GetSession(session)->GetRunningTaskInfo();
}

int32_t CBatchPagesOutprocProcessQueue::GetQueuedTaskCount(int32_t session) const {
    return channel->GetSession(session)->GetQueuedTaskCount();
}

CProcessRects CBatchPagesOutprocProcessQueue::GetRunningTaskProgress(int32_t session) {
    CProcessRects rects;
    for (const auto& [task, objects] : channel->GetSession(session)->GetExtraData()) {
        for (const auto& object : objects) {
            const auto place = VObj::As<CProcessRectAsExtraData>(object);
            Verify(static_cast<bool>(place));
            // The entry is made here, so a task without any extra data doesn't appear in the
            // result.
            rects[task].push_back(place->GetPlace());
        }
    }
    return rects;
}

}  // namespace Kavari
