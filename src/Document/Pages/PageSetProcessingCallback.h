#pragma once

#include "Foundation/ForeignCalls.h"

#include <Kavari/IProcessingCallback.h>

#include <functional>

namespace Kavari {

/// Stands between the host's callback, if there is one, and whoever works on one page of many: the page's progress
/// becomes that of all, and who was once cancelled stays so.
class CPageSetProcessingCallback final : public IProcessingCallback {
public:
    using CProgressMapper = std::function<int32_t(int32_t)>;

    explicit CPageSetProcessingCallback(IProcessingCallback* hostCallback) : outer(hostCallback) {}

    void SetCancelled() noexcept { isCancelled = true; }
    /// Without a function the progress is passed on as it is.
    void SetProgressMapper(CProgressMapper function) { progressMapper = std::move(function); }

    void ProcessMessages() override {
        if (outer) {
            CallForeign([this] { outer->ProcessMessages(); });
        }
    }
    bool IsCancelled() override {
        isCancelled = isCancelled || (outer && CallForeign([this] { return outer->IsCancelled(); }));
        return isCancelled;
    }
    void SetProgress(int32_t percent) override {
        if (outer) {
            CallForeign([&] { outer->SetProgress(progressMapper ? progressMapper(percent) : percent); });
        }
    }
    /// A message that was made from an exception needs somebody to hear it.
    void ReportMessage(const CProcessingMessage& message) override {
        if (outer) {
            CallForeign([&] { outer->ReportMessage(message); });
        } else {
            VObj::Verify(message.source == TProcessingMessageSource::None);
        }
    }
    void BeginStage() override {
        if (outer) {
            CallForeign([this] { outer->BeginStage(); });
        }
    }
    void EndStage() override {
        if (outer) {
            CallForeign([this] { outer->EndStage(); });
        }
    }

private:
    const VObj::CPtr<IProcessingCallback> outer;
    CProgressMapper progressMapper;
    bool isCancelled = false;
};

}  // namespace Kavari
