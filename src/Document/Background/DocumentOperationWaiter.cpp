#include "Document/Background/DocumentOperationWaiter.h"

#include "Document/Background/BatchOperation.h"
#include "Document/Batch/Batch.h"

#include <Kavari/IDocumentProcessor.h>

#include <chrono>
#include <thread>

namespace Kavari {

namespace {

/// A page that workers have from another operation of the document comes free only when that one goes on, too.
void LetOthersGoOn(IDocumentOperation& operation) {
    auto* const waiting = dynamic_cast<CBatchOperation*>(&operation);
    if (waiting != nullptr && waiting->UsesWorkers()) {
        for (const auto& each : waiting->GetDocument().GetProcessor().GetOperations()) {
            const auto other = VObj::As<CBatchOperation>(each);
            if (other && other.Get() != waiting) {
                other->GoOnForOthers();
            }
        }
    }
}

}  // namespace

void CDocumentOperationWaiter::WaitForCompletion(IDocumentOperation& operation) {
    constexpr std::chrono::milliseconds pause(10);
    while (operation.IsStarted() && !operation.IsCompleted()) {
        const CDocumentOperationCounts before = operation.GetCounts();
        if (operation.Process() && operation.GetCounts() == before) {
            LetOthersGoOn(operation);
            std::this_thread::sleep_for(pause);
        }
    }
    while (operation.IsStarted() && !operation.Process()) {
    }
    if (!operation.IsStarted()) {
        operation.Process();  // raises what has ended it while somebody waited for another one
    }
}

}  // namespace Kavari
