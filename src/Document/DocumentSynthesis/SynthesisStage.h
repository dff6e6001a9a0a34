#pragma once

#include "Foundation/ForeignCalls.h"

#include <Kavari/IProcessingCallback.h>

namespace Kavari {

/// One synthesis as the host's callback hears of it, from its beginning to its end. The callback may be null.
class CSynthesisStage {
public:
    explicit CSynthesisStage(IProcessingCallback* hostCallback) : callback(hostCallback) {
        Tell([](IProcessingCallback& host) {
            host.BeginStage();
            host.SetProgress(0);
        });
    }
    CSynthesisStage(const CSynthesisStage&) = delete;
    CSynthesisStage& operator=(const CSynthesisStage&) = delete;
    ~CSynthesisStage() {
        VObj::WarnAndContinue([this] { Tell([](IProcessingCallback& host) { host.SetProgress(100); }); });
        VObj::WarnAndContinue([this] { Tell([](IProcessingCallback& host) { host.EndStage(); }); });
    }

    bool HasCallback() const noexcept { return static_cast<bool>(callback); }
    bool IsCancelled() {
        Tell([this](IProcessingCallback& host) { isCancelled = isCancelled || host.IsCancelled(); });
        return isCancelled;
    }
    /// What the engine calls (`Ocr::CProgress`): false to stop.
    bool OnProgress(int32_t percent) {
        Tell([&](IProcessingCallback& host) {
            if (percent >= 0) {
                host.SetProgress(percent);
            }
            host.ProcessMessages();
        });
        return !IsCancelled();
    }
    void Report(const CProcessingMessage& message) {
        Tell([&](IProcessingCallback& host) { host.ReportMessage(message); });
    }

private:
    const VObj::CPtr<IProcessingCallback> callback;
    bool isCancelled = false;

    template <class News>
    void Tell(News&& news) const {
        if (callback) {
            CallForeign([&] { news(*callback); });
        }
    }
};

}  // namespace Kavari
