#include "Library/ProcessingQueueCallback.h"

#include <limits>
#include <numeric>

namespace Kavari {

using VObj::Verify;

void CProcessingQueueCallback::ProcessMessages() {
    ProcessMessagesIfAny(outer.Get());
}

bool CProcessingQueueCallback::IsCancelled() {
    isCancelled = isCancelled || (outer && outer->IsCancelled());
    return isCancelled;
}

void CProcessingQueueCallback::SetProgress(int32_t percent) {
    Verify(isStageOpen && percent >= 0 && percent <= 100);
    if (outer) {
        const int64_t done = weights[stage] * int64_t{percent} + doneWeight * 100;
        outer->SetProgress(static_cast<int32_t>((done + totalWeight / 2) / totalWeight));
    }
}

void CProcessingQueueCallback::ReportMessage(const CProcessingMessage& message) {
    if (outer) {
        outer->ReportMessage(message);
    } else if (message.kind == EMessageKind::Error) {
        Verify(std::current_exception() != nullptr);
        throw;
    }
}

void CProcessingQueueCallback::BeginStage() {
    Verify(!isStageOpen && stage < weights.size());
    isStageOpen = true;
}

void CProcessingQueueCallback::EndStage() {
    Verify(isStageOpen);
    isStageOpen = false;
    doneWeight += weights[stage++];
}

void CProcessingQueueCallback::Start(VObj::CArray<uint32_t> stageWeights) {
    const int64_t total = std::accumulate(stageWeights.begin(), stageWeights.end(), int64_t{0});
    Verify(weights.empty() && total > 0 && total <= std::numeric_limits<int32_t>::max());
    outerStage.emplace(outer);
    VObj::CRollback notStarted([this] { outerStage.reset(); });
    if (outer) {
        outer->SetProgress(0);
    }
    notStarted.Commit();
    weights = std::move(stageWeights);
    isCancelled = false;
    totalWeight = total;
    doneWeight = 0;
}

void CProcessingQueueCallback::Finish(bool isInterrupted) noexcept {
    if (!isInterrupted && !isCancelled) {
        VObj::WarnAndContinue([this] {
            Verify(!isStageOpen && stage == weights.size());
            if (outer) {
                outer->SetProgress(100);
            }
        });
    }
    outerStage.reset();
    weights.clear();
    stage = 0;
    isStageOpen = false;
}

}  // namespace Kavari
