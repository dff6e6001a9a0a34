#pragma once

#include <Kavari/IProcessingCallback.h>

#include <VObj/Errors/Exceptions.h>

namespace Kavari {

/// One step of work, which is a stage of the callback. Without a callback it does nothing.
class CProcessingStepScope {
public:
    explicit CProcessingStepScope(VObj::CPtr<IProcessingCallback> usedCallback) : callback(std::move(usedCallback)) {
        if (callback) {
            callback->BeginStage();
        }
    }
    CProcessingStepScope(const CProcessingStepScope&) = delete;
    CProcessingStepScope& operator=(const CProcessingStepScope&) = delete;
    /// What the callback throws is only a warning.
    ~CProcessingStepScope() {
        if (callback) {
            VObj::WarnAndContinue([this] { callback->EndStage(); });
        }
    }

    bool IsCancelled() const { return callback && callback->IsCancelled(); }
    void ProcessMessages() const {
        if (callback) {
            callback->ProcessMessages();
        }
    }

private:
    VObj::CPtr<IProcessingCallback> callback;
};

}  // namespace Kavari
