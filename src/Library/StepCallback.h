#pragma once

#include "Foundation/ForeignCalls.h"

#include <Kavari/IProcessingCallback.h>

#include <algorithm>

namespace Kavari {

/// Shows a piece of work as its share of an outer callback's open stage. The work may have any number of stages, also
/// one in another; its progress never goes back. Once the outer callback has cancelled, it stays cancelled.
///
/// Without an outer callback errors are thrown instead of reported, and all else is dropped.
class CStepCallback final : public IProcessingCallback {
public:
    /// From one percentage of the open stage to another.
    CStepCallback(VObj::CPtr<IProcessingCallback> outerCallback, int32_t from, int32_t to)
        : outer(std::move(outerCallback)), begin(from), end(to), reached(from) {}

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
        reached = std::max(reached, begin + (end - begin) * percent / 100);
        if (outer) {
            CallForeign([this] { outer->SetProgress(reached); });
        }
    }
    void ReportMessage(const CProcessingMessage& message) override {
        if (outer) {
            CallForeign([&] { outer->ReportMessage(message); });
        } else if (message.kind == EMessageKind::Error) {
            VObj::Verify(std::current_exception() != nullptr);
            throw;
        }
    }
    void BeginStage() override {}
    void EndStage() override {}

private:
    const VObj::CPtr<IProcessingCallback> outer;
    const int32_t begin;
    const int32_t end;
    int32_t reached;
    bool isCancelled = false;
};

}  // namespace Kavari
