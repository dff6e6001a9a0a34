#include "Library/ProcessingQueueCallback.h"

#include "support/Expect.h"
#include "support/Warnings.h"

namespace Kavari {
namespace {

using testing::ElementsAre;

/// Writes down progress and stages.
class CHost final : public IProcessingCallback {
public:
    void ProcessMessages() override { log += "m "; }
    bool IsCancelled() override { return isCancelled; }
    void SetProgress(int32_t percent) override { log += std::to_string(percent) + " "; }
    void ReportMessage(const CProcessingMessage& message) override { log += VObj::ToUtf8(message.text) + " "; }
    void BeginStage() override { log += "[ "; }
    void EndStage() override { log += "] "; }

    std::string log;
    bool isCancelled = false;
};

class ProcessingQueueCallback : public testing::Test {
protected:
    VObj::CPtr<CHost> host = VObj::Make<CHost>();
    VObj::CPtr<CProcessingQueueCallback> queue = VObj::Make<CProcessingQueueCallback>(host);
    Tests::CWarnings warnings;

    void RunStage(std::initializer_list<int32_t> percents) {
        const CProcessingStepScope stage(queue);
        for (const int32_t percent : percents) {
            queue->SetProgress(percent);
        }
    }
    std::string TakeLog() { return std::exchange(host->log, {}); }
};

TEST_F(ProcessingQueueCallback, ShowsWeightedStagesAsOne) {
    {
        const CProcessingQueueCallbackScope run(queue, {1, 3});
        RunStage({0, 100});
        RunStage({50});
    }
    EXPECT_EQ(TakeLog(), "[ 0 0 25 63 100 ] ");
    {
        const CProcessingQueueCallbackScope run(queue, {10, 10, 10});
        RunStage({});
        RunStage({25, 50});
        RunStage({});
    }
    EXPECT_EQ(TakeLog(), "[ 0 42 50 100 ] ");
    {
        const CProcessingQueueCallbackScope run(queue, {4000000, 2000000000});
        RunStage({});
        RunStage({37, 100});
    }
    EXPECT_EQ(TakeLog(), "[ 0 37 100 100 ] ");
    EXPECT_TRUE(warnings.texts.empty());
}

TEST_F(ProcessingQueueCallback, ClosesTheHostsStageHoweverTheRunEnds) {
    { const CProcessingQueueCallbackScope run(queue, {1, 1}); }
    EXPECT_EQ(TakeLog(), "[ 0 ] ");
    EXPECT_EQ(std::exchange(warnings.texts, {}).size(), 1u);

    EXPECT_THROW(
        {
            const CProcessingQueueCallbackScope run(queue, {1, 1});
            queue->BeginStage();
            VObj::ThrowUserException();
        },
        VObj::CUserException);
    EXPECT_EQ(TakeLog(), "[ 0 ] ");
    {
        const CProcessingQueueCallbackScope run(queue, {1, 1});
        RunStage({100});
        host->isCancelled = true;
        EXPECT_TRUE(queue->IsCancelled());
        host->isCancelled = false;
        EXPECT_TRUE(queue->IsCancelled());
    }
    EXPECT_EQ(TakeLog(), "[ 0 50 ] ");
    {
        const CProcessingQueueCallbackScope run(queue, {1});
        EXPECT_FALSE(queue->IsCancelled());
        RunStage({});
    }
    EXPECT_TRUE(warnings.texts.empty());
}

TEST_F(ProcessingQueueCallback, RefusesStagesOutOfOrder) {
    using CScope = CProcessingQueueCallbackScope;
    EXPECT_INTERNAL_ERROR(CScope(queue, {}));
    EXPECT_INTERNAL_ERROR(CScope(queue, {0, 0}));
    EXPECT_INTERNAL_ERROR(queue->BeginStage());
    const CScope run(queue, {1});
    EXPECT_INTERNAL_ERROR(CScope(queue, {1}));
    EXPECT_INTERNAL_ERROR(queue->SetProgress(1));
    EXPECT_INTERNAL_ERROR(queue->EndStage());
    queue->BeginStage();
    EXPECT_INTERNAL_ERROR(queue->BeginStage());
    EXPECT_INTERNAL_ERROR(queue->SetProgress(101));
    queue->EndStage();
    EXPECT_INTERNAL_ERROR(queue->BeginStage());
}

TEST_F(ProcessingQueueCallback, WithoutAHostThrowsErrorsAndDropsTheRest) {
    queue = VObj::Make<CProcessingQueueCallback>(nullptr);
    const CProcessingQueueCallbackScope run(queue, {1});
    RunStage({50});
    EXPECT_FALSE(queue->IsCancelled());
    CProcessingMessage message;
    message.kind = EMessageKind::Warning;
    queue->ReportMessage(message);
    message.kind = EMessageKind::Error;
    EXPECT_INTERNAL_ERROR(queue->ReportMessage(message));
    try {
        VObj::ThrowUserException();
    } catch (const VObj::CException&) {
        EXPECT_THROW(queue->ReportMessage(message), VObj::CUserException);
    }
}

}  // namespace
}  // namespace Kavari
