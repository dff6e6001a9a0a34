#pragma once

#include <DocumentProcessing/IProcessingCallback.h>
#include <Kavari/IProcessingCallback.h>

namespace Kavari {

/// Tells the host how one call of the engine gets on. Once the host has cancelled it, it stays cancelled.
class CDocumentProcessingCallback final : public DocumentProcessing::IProcessingCallback {
public:
    /// Without a host nobody cancels.
    explicit CDocumentProcessingCallback(VObj::CPtr<Kavari::IProcessingCallback> hostCallback)
        : host(std::move(hostCallback)) {}

    bool OnProgress(int32_t percent) override {
        constexpr int32_t onlyAsking = -1;
        if (percent == onlyAsking) {
            return !isCancelled && !(host && host->IsCancelled());
        }
        if (host) {
            host->SetProgress(percent);
            host->ProcessMessages();
            isCancelled = isCancelled || host->IsCancelled();
        }
        return !isCancelled;
    }
    bool OnTip(DocumentProcessing::ETip, VObj::CUnicodeStringView, DocumentProcessing::IBlock*) override {
        return !isCancelled;
    }
    bool OnRects(int32_t, const VObj::CArray<VObj::CRect>&) override { return !isCancelled; }
    bool OnPatternTrained() override { return !isCancelled; }

private:
    const VObj::CPtr<Kavari::IProcessingCallback> host;
    bool isCancelled = false;
};

}  // namespace Kavari
