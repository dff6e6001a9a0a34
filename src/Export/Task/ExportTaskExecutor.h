#pragma once

#include "Document/Background/ProcessQueue.h"

#include <Export/IExporter.h>

#include <map>

namespace Kavari {

class CBatch;

/// Has exporters' work on pages done by worker processes. A page that fails, because its worker crashed say, fails
/// alone. Used by the thread that exports; the pages must be held.
class CExportTaskExecutor final : public Export::IExportTaskExecutor {
public:
    explicit CExportTaskExecutor(CBatch& pagesDocument);
    ~CExportTaskExecutor() override;

    void AddTask(VObj::CPtr<Export::IExportPageTask> task) override;
    void CollectResults() override;
    /// Throws `VObj::CUserException` when whoever waits gives up.
    void WaitForAllTasks() override;
    void WithdrawQueuedTasks() override;

private:
    CBatch& document;
    const VObj::CPtr<IBatchPagesProcessQueue> queue;
    int32_t session;
    std::map<uint32_t, VObj::CPtr<Export::IExportPageTask>> pending;

    VObj::CPtr<Export::IExportPageTask> TakePending(const CQueuedPageTask& task);
};

}  // namespace Kavari
