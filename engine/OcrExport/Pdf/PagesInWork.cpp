/*
 * Keeps a queue of pages in preparation and hands them on strictly from the front. Start appends
 * an entry, then takes finished pages until the queue is below its limit, and Finish takes
 * whatever remains. Finish has to be called for the last pages to come out, because the destructor
 * only waits and hands nothing on.
 */
#include "OcrExport/Pdf/PagesInWork.h"

#include <thread>

namespace OcrExport {

/// Enough to keep everybody busy while the first page is waited for, and no more: each takes the memory of a picture.
static std::size_t GetMostPages(int32_t threadCount, bool hasExecutor) {
    constexpr unsigned ofEachWorker = 3;
    if (hasExecutor) {
        return std::size_t{ofEachWorker} * std::max(std::thread::hardware_concurrency(), 1U);
    }
    // With 4 threads the limit is 5, and MakeRoom stops below it, so up to 4 pages stay in work
    // after Start. With one thread it is 1: Start takes its own page at once, and the deferred
    // work runs inside get().
    return threadCount > 1 ? static_cast<std::size_t>(std::min(threadCount, 64)) + 1 : 1;
}

CPagesInWork::CPagesInWork(int32_t threadCount, Export::IExportTaskExecutor* taskExecutor,
                           std::function<void(CPdfPage)> take, std::function<void()> waitFunction)
    : policy(threadCount > 1 ? std::launch::async : std::launch::deferred),
      executor(taskExecutor),
      most(GetMostPages(threadCount, executor != nullptr)),
      takePage(std::move(take)),
      wait(std::move(waitFunction)) {}

CPagesInWork::~CPagesInWork() {
    // Only tasks need this step, since the futures of running threads wait in their own
    // destructors.
    if (executor != nullptr && !pending.empty()) {
        VObj::WarnAndContinue([&] {
            executor->WithdrawQueuedTasks();
            executor->WaitForAllTasks();
        });
    }
}

void CPagesInWork::Start(std::shared_ptr<void> held, CPage page, const CPdfPageRules& rules) {
    pending.push_back({std::move(held), nullptr,
                       std::async(policy, [page = std::move(page), &rules] { return PreparePage(page, rules); })});
    MakeRoom();
}

void CPagesInWork::Start(std::shared_ptr<void> held, const VObj::CPtr<CPdfPageTask>& task) {
    pending.push_back({std::move(held), task, {}});
    executor->AddTask(task);
    MakeRoom();
}

void CPagesInWork::MakeRoom() {
    while (pending.size() >= most) {
        TakeFirst();
    }
}

void CPagesInWork::Finish() {
    while (!pending.empty()) {
        TakeFirst();
    }
}

void CPagesInWork::TakeFirst() {
    CPending& first = pending.front();
    while (first.task != nullptr && !first.task->HasEnded()) {
        executor->CollectResults();
        if (!first.task->HasEnded()) {
            wait();
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
    }
    CPdfPage page = first.task != nullptr ? first.task->TakePage() : first.made.get();
    // From here on `first` refers to nothing, which is why the page was moved out before.
    pending.pop_front();
    takePage(std::move(page));
}

}  // namespace OcrExport
