#pragma once

#include "Library/ProcessingStepScope.h"

#include <VObj/Base/Text.h>

#include <optional>

namespace Kavari {

/// Shows a run of several stages, each with its weight, as a single stage of another callback:
///
///     const auto queue = VObj::Make<CProcessingQueueCallback>(callback);
///     const CProcessingQueueCallbackScope run(queue, {10, 10, 30});
///     // for each of the three steps: BeginStage, SetProgress from 0 to 100, EndStage
///
/// Stages out of order, too many of them and progress outside of one are internal errors.
class CProcessingQueueCallback final : public IProcessingCallback {
public:
    /// Without an outer callback errors are thrown instead of reported, and all else is dropped.
    explicit CProcessingQueueCallback(VObj::CPtr<IProcessingCallback> outerCallback)
        : outer(std::move(outerCallback)) {}

    void ProcessMessages() override;
    /// Once the outer callback has cancelled, the run stays cancelled.
    bool IsCancelled() override;
    void SetProgress(int32_t percent) override;
    /// Without an outer callback, an error is the exception that is being handled, which is thrown again.
    void ReportMessage(const CProcessingMessage& message) override;
    void BeginStage() override;
    void EndStage() override;

private:
    friend class CProcessingQueueCallbackScope;

    VObj::CPtr<IProcessingCallback> outer;
    std::optional<CProcessingStepScope> outerStage;
    /// Of the running stages; empty between runs.
    VObj::CArray<uint32_t> weights;
    std::size_t stage = 0;
    bool isStageOpen = false;
    bool isCancelled = false;
    int64_t totalWeight = 0;
    int64_t doneWeight = 0;

    void Start(VObj::CArray<uint32_t> stageWeights);
    void Finish(bool isInterrupted) noexcept;
};

/// One run of a queue callback. At its end the outer callback has seen 100 percent, unless the run was
/// cancelled or an exception ended it. Any other run with stages left is a warning.
class CProcessingQueueCallbackScope {
public:
    /// The weights must not all be 0.
    CProcessingQueueCallbackScope(VObj::CPtr<CProcessingQueueCallback> usedCallback,
                                  VObj::CArray<uint32_t> stageWeights)
        : callback(std::move(usedCallback)) {
        callback->Start(std::move(stageWeights));
    }
    CProcessingQueueCallbackScope(const CProcessingQueueCallbackScope&) = delete;
    CProcessingQueueCallbackScope& operator=(const CProcessingQueueCallbackScope&) = delete;
    ~CProcessingQueueCallbackScope() { callback->Finish(std::uncaught_exceptions() > exceptionsAtStart); }

private:
    VObj::CPtr<CProcessingQueueCallback> callback;
    int exceptionsAtStart = std::uncaught_exceptions();
};

inline void ProcessMessagesIfAny(IProcessingCallback* callback) {
    if (callback != nullptr) {
        callback->ProcessMessages();
    }
}

}  // namespace Kavari
