#include "Document/Background/DocumentOperationWaiter.h"

#include <chrono>
#include <thread>

namespace Kavari {

void CDocumentOperationWaiter::WaitForCompletion(IDocumentOperation& operation) {
    constexpr std::chrono::milliseconds pause(10);
    while (operation.IsStarted() && !operation.IsCompleted()) {
        const CDocumentOperationCounts before = operation.GetCounts();
        if (operation.Process() && operation.GetCounts() == before) {
            std::this_thread::sleep_for(pause);
        }
    }
    while (operation.IsStarted() && !operation.Process()) {
    }
}

}  // namespace Kavari
