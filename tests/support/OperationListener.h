#pragma once

#include <Kavari/IDocumentOperation.h>

#include <functional>

namespace Tests {

/// Writes down what an operation says of its pages, each with its number.
class COperationListener final : public Kavari::IDocumentOperationListener {
public:
    std::vector<std::string> said;
    /// Called at the start of a page.
    std::function<void(Kavari::IDocumentPage&)> onStarted;
    std::function<void()> onProgress;

    void OnCountsChanged(const Kavari::CDocumentOperationCounts&) override {}
    void OnPageStarted(Kavari::IDocumentPage& page) override {
        if (onStarted) {
            onStarted(page);
        }
    }
    void OnPageFinished(Kavari::IDocumentPage& page) override { Say(page, "finished"); }
    void OnPageMessage(Kavari::IDocumentPage& page, const Kavari::CProcessingMessage& message, int32_t) override {
        Say(page, VObj::ToUtf8(message.text));
    }
    void OnPageProcessRect(Kavari::IDocumentPage&, int32_t, const VObj::CRect&) override {}
    void OnPageProgress(Kavari::IDocumentPage&, int32_t) override {
        if (onProgress) {
            onProgress();
        }
    }

private:
    void Say(Kavari::IDocumentPage& page, const std::string& what) {
        said.push_back(std::to_string(page.GetIndex()) + ": " + what);
    }
};

/// Is asked whether to stop, and answers as it is told.
class CCancellingCallback final : public Kavari::IProcessingCallback {
public:
    std::function<bool()> isCancelled = [] { return false; };
    std::vector<int32_t> progress;
    int32_t openStages = 0;

    void ProcessMessages() override {}
    bool IsCancelled() override { return isCancelled(); }
    void SetProgress(int32_t percent) override { progress.push_back(percent); }
    void ReportMessage(const Kavari::CProcessingMessage&) override {}
    void BeginStage() override { ++openStages; }
    void EndStage() override { --openStages; }
};

}  // namespace Tests
