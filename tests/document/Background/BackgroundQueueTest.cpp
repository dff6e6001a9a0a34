#include "Document/Background/InprocProcessQueue.h"
#include "Document/Background/ProcessRectAsExtraData.h"
#include "support/Expect.h"

#include <Kavari/GenericTask.h>

#include <functional>

namespace Kavari {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class CFakeTask final : public CGenericTask {
public:
    using CWork = std::function<void(IGenericTaskCallback&)>;
    explicit CFakeTask(CWork taskWork = {}) : work(std::move(taskWork)) {}

protected:
    bool Prepare(VObj::CPtr<VObj::IObject>) override { return true; }
    void Work(IGenericTaskCallback& callback) override {
        if (work) {
            work(callback);
        }
    }

private:
    const CWork work;
};

class CCaller final : public EngineTools::IProcessMessagesCallback {
public:
    bool isCancelled = false;

    void ProcessMessages() override {}
    bool IsCancelled() override { return isCancelled; }
};

struct InprocQueue : testing::Test {
    static constexpr int32_t All = IBatchPagesProcessQueue::All;

    const VObj::CPtr<CBatchPagesInprocProcessQueue> queue = VObj::Make<CBatchPagesInprocProcessQueue>();
    const int32_t session = queue->OpenSession(nullptr, false);

    uint32_t Add(int32_t to, uint32_t page, CFakeTask::CWork work = {}) {
        return queue->AddTask(to, VObj::Make<CFakeTask>(std::move(work)), CPageId{page});
    }
    static std::vector<uint32_t> PagesOf(const CQueuedPageTasks& tasks) {
        std::vector<uint32_t> pages;
        std::ranges::transform(tasks, std::back_inserter(pages), [](const auto& task) { return task.pageId.value; });
        return pages;
    }
};

TEST_F(InprocQueue, ServesSessionsInTurnAndEachInItsOrder) {
    const int32_t closed = queue->OpenSession(nullptr, false);
    const int32_t other = queue->OpenSession(nullptr, false);
    queue->CloseSession(closed);
    EXPECT_INTERNAL_ERROR(queue->GetQueuedTaskCount(closed));
    Add(session, 1);
    Add(session, 2);
    const uint32_t urgent = Add(session, 3);
    Add(other, 4);
    queue->PrioritizeTask(urgent, false);
    queue->PrioritizeTask(99, false);
    queue->RunNextTask(nullptr);
    queue->RunNextTask(nullptr);
    EXPECT_THAT(PagesOf(queue->TakeCompletedTasks(other, All)), ElementsAre(4));
    queue->RunNextTask(nullptr);
    EXPECT_THAT(PagesOf(queue->TakeCompletedTasks(session, 1)), ElementsAre(3));
    EXPECT_THAT(PagesOf(queue->TakeCompletedTasks(session, All)), ElementsAre(1));
    EXPECT_THAT(PagesOf(queue->GetQueuedTasks(session)), ElementsAre(2));
    EXPECT_EQ(queue->OpenSession(nullptr, false), closed);
}

TEST_F(InprocQueue, TellsOfTheTaskThatRuns) {
    const uint32_t id = Add(session, 5, [&](IGenericTaskCallback& callback) {
        callback.SetProgress(40);
        callback.SetExtraData(VObj::Make<CProcessRectAsExtraData>(CProcessRect{1, {1, 2, 3, 4}}));
        const CRunningTaskInfo info = queue->GetRunningTaskInfo(session);
        ASSERT_EQ(info.running.size(), 1U);
        EXPECT_EQ(info.running.front().percent, 40);
        EXPECT_EQ(info.queuedCount, 1);
        EXPECT_TRUE(queue->IsTaskRunning(CPageId{5}));
        EXPECT_EQ(queue->GetRunningTaskProgress(session).begin()->second.front().rect, (VObj::CRect{1, 2, 3, 4}));
        EXPECT_THAT(queue->GetRunningTaskProgress(session).begin()->second, IsEmpty());
        queue->RunNextTask(nullptr);  // one at a time
    });
    Add(session, 6);
    queue->RunNextTask(nullptr);
    EXPECT_EQ(queue->TakeCompletedTasks(session, All).front().taskId, id);
    EXPECT_EQ(queue->GetRunningTaskInfo(session).queuedCount, 1);
}

/// A cancelled task must not be run again by somebody else's step.
TEST_F(InprocQueue, KeepsWhatWasCancelledOrFailedToBeTakenBack) {
    Add(session, 1);
    Add(session, 2, [](IGenericTaskCallback&) { throw std::bad_alloc(); });
    CCaller caller;
    caller.isCancelled = true;
    queue->RunNextTask(&caller);
    caller.isCancelled = false;
    queue->RunNextTask(&caller);
    queue->RunNextTask(&caller);
    EXPECT_THAT(queue->TakeCompletedTasks(session, All), IsEmpty());
    const auto failed = queue->TakeFinishedTasks(session, All);
    ASSERT_EQ(failed.size(), 1U);
    EXPECT_EQ(failed.front().error.kind, EMessageKind::Error);
    EXPECT_THAT(PagesOf(queue->WithdrawQueuedTasks(session, nullptr)), ElementsAre(1));
}

}  // namespace
}  // namespace Kavari
