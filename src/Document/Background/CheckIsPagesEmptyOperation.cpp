#include "Document/Background/CheckIsPagesEmptyOperation.h"

#include "Document/Background/CheckIsPageEmptyTask.h"

namespace Kavari {

VObj::CPtr<IGenericTask> CBatchCheckIsPagesEmptyOperation::CreatePageTask(CBatchPage& page) {
    auto task = VObj::Make<CCheckIsPageEmptyTask>();
    task->SetPage(page, UsesWorkers());
    return task;
}

void CBatchCheckIsPagesEmptyOperation::ApplyTaskResult(IGenericTask& task, CBatchPage& page, CPagesMessages&) {
    const auto& done = dynamic_cast<CCheckIsPageEmptyTask&>(task);
    if (done.GetState() == TGenericTaskState::Done) {
        page.Edit([&](CBatchPageAttributes& record) { record.isEmptyPage = done.IsPageEmpty(); });
    }
}

}  // namespace Kavari
