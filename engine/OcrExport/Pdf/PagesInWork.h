#pragma once

#include "OcrExport/Pdf/PdfPageTask.h"

#include <deque>
#include <functional>
#include <future>

namespace OcrExport {

/// Pages on their way into a PDF file, several at a time: threads prepare them, or an executor does. They come out in
/// the order in which they were started, on the thread that starts them.
class CPagesInWork {
public:
    /// `take` gets each page; `wait` is called while nothing comes, and may throw to cancel. The executor may be null.
    CPagesInWork(int32_t threadCount, Export::IExportTaskExecutor* taskExecutor, std::function<void(CPdfPage)> take,
                 std::function<void()> wait);
    CPagesInWork(const CPagesInWork&) = delete;
    CPagesInWork& operator=(const CPagesInWork&) = delete;
    /// Waits for whoever is still at work.
    ~CPagesInWork();

    /// What is held goes when the page has come out. The rules must outlive the work.
    void Start(std::shared_ptr<void> held, CPage page, const CPdfPageRules& rules);
    void Start(std::shared_ptr<void> held, const VObj::CPtr<CPdfPageTask>& task);
    void Finish();

private:
    struct CPending {
        std::shared_ptr<void> held;
        VObj::CPtr<CPdfPageTask> task;
        std::future<CPdfPage> made;
    };
    const std::launch policy;
    Export::IExportTaskExecutor* const executor;
    const std::size_t most;
    const std::function<void(CPdfPage)> takePage;
    const std::function<void()> wait;
    std::deque<CPending> pending;

    void TakeFirst();
    void MakeRoom();
};

}  // namespace OcrExport
