#pragma once

#include "Document/Background/ProcessRectAsExtraData.h"
#include "Document/Read/ProcessingCallbacks.h"

#include <Image/ICoordinatesConverter.h>
#include <Kavari/ErrorText.h>

#include <VObj/Errors/MessageHandler.h>

/// What stands between the work of a task and whoever runs the task.
namespace Kavari {

/// The progress of a task that has several stages: 10 percent for what comes before the first one, and an equal share
/// of the rest for each.
class CGenericTaskCallbackPercentagesAdjuster final : public IGenericTaskCallback {
public:
    explicit CGenericTaskCallbackPercentagesAdjuster(IGenericTaskCallback& taskCallback) : callback(taskCallback) {}

    void SetStageCount(int32_t count) {
        VObj::Verify(count > 0);
        stageCount = count;
    }
    void NextStage() {
        VObj::Verify(stage + 1 < stageCount);
        ++stage;
    }

    void ProcessMessages() override { callback.ProcessMessages(); }
    bool IsCancelled() override { return callback.IsCancelled(); }
    void SetProgress(int32_t percent) override {
        constexpr int32_t preparation = 10;
        if (stage < 0) {
            callback.SetProgress(preparation * percent / 100);
            return;
        }
        const int32_t share = (100 - preparation) / stageCount;
        const int32_t begin = preparation + stage * (100 - preparation) / stageCount;
        const bool isLast = stage + 1 == stageCount;
        callback.SetProgress(begin + (isLast ? 100 - begin : share) * percent / 100);
    }
    void SetExtraData(VObj::CPtr<VObj::IObject> data) override { callback.SetExtraData(std::move(data)); }
    void OnTaskStarted() override { callback.OnTaskStarted(); }
    void OnTaskPhase(bool phase) override { callback.OnTaskPhase(phase); }
    void OnTaskFinished() override { callback.OnTaskFinished(); }

private:
    IGenericTaskCallback& callback;
    int32_t stageCount = 0;
    /// -1 before the first one.
    int32_t stage = -1;
};

/// Nobody wants to be told the same of a page for each of its blocks.
inline void AddUnlessThere(VObj::CArray<CProcessingMessage>& messages, const CProcessingMessage& message) {
    const auto isSame = [&](const CProcessingMessage& other) {
        return other.text == message.text && other.errorId == message.errorId && other.line == message.line;
    };
    if (std::ranges::none_of(messages, isSame)) {
        messages.push_back(message);
    }
}

/// For work that reports to a host: it keeps the messages, each once. The work must end before the task does.
class CGenericToProcessingCallback final : public IProcessingCallback {
public:
    explicit CGenericToProcessingCallback(IGenericTaskCallback& taskCallback) : callback(taskCallback) {}

    const VObj::CArray<CProcessingMessage>& GetMessages() const noexcept { return messages; }

    void ProcessMessages() override { callback.ProcessMessages(); }
    bool IsCancelled() override { return callback.IsCancelled(); }
    void SetProgress(int32_t) override {}
    void ReportMessage(const CProcessingMessage& message) override { AddUnlessThere(messages, message); }
    void BeginStage() override {}
    void EndStage() override {}

private:
    IGenericTaskCallback& callback;
    VObj::CArray<CProcessingMessage> messages;
};

/// Hands on what reading a page reports, and keeps what is to be said of the page.
class CDPLayoutProcessorCallbackTranslator final : public IDPLayoutProcessorCallback {
public:
    using CConverter = VObj::CPtr<Image::ICoordinatesConverter>;
    /// The ways from the page's source to the picture that is read, and to the one that hosts see. Both may be null.
    struct CConverters {
        CConverter read;
        CConverter shown;
    };

    CDPLayoutProcessorCallbackTranslator(IGenericTaskCallback& taskCallback, CConverters usedConverters)
        : callback(taskCallback), converters(std::move(usedConverters)) {}

    const VObj::CArray<CDocumentProcessingTip>& GetTips() const noexcept { return tips; }
    const VObj::CArray<VObj::CUnicodeString>& GetTexts() const noexcept { return texts; }
    bool HasUserPatternChanged() const noexcept { return hasPatternChanged; }

    void ProcessMessages() override { callback.ProcessMessages(); }
    bool IsCancelled() override { return callback.IsCancelled(); }
    void SetProgress(int32_t percent) override { callback.SetProgress(percent); }
    void AddTip(CDocumentProcessingTip tip) override { tips.push_back(std::move(tip)); }
    void AddText(VObj::CUnicodeStringView text) override { texts.emplace_back(text); }
    void OnProcessRect(int32_t kind, const VObj::CRect& rect) override {
        VObj::CRect place = converters.read ? converters.read->ToSource(rect) : rect;
        place = converters.shown ? converters.shown->FromSource(place) : place;
        callback.SetExtraData(VObj::Make<CProcessRectAsExtraData>(CProcessRect{kind, place}));
    }
    void OnUserPatternChanged() override { hasPatternChanged = true; }

private:
    IGenericTaskCallback& callback;
    const CConverters converters;
    VObj::CArray<CDocumentProcessingTip> tips;
    VObj::CArray<VObj::CUnicodeString> texts;
    bool hasPatternChanged = false;
};

/// Collects for a scope what the engine would tell a user, each message once.
class CRecognizeAnalyseTaskMessageHandler final : public VObj::CMessageHandler {
public:
    explicit CRecognizeAnalyseTaskMessageHandler(VObj::CArray<CProcessingMessage>& collected) : messages(collected) {}

    VObj::EAnswer ShowMessage(VObj::CUnicodeStringView text, VObj::EButtons buttons) override {
        CProcessingMessage message;
        message.text = text;
        message.kind = EMessageKind::Warning;
        AddUnlessThere(messages, message);
        return GetDefaultReturnValue(buttons);
    }
    void OnWarning(const std::exception& exception) override { AddUnlessThere(messages, MakeErrorText(exception)); }

private:
    VObj::CArray<CProcessingMessage>& messages;
    const VObj::CMessageHandlerSwitcher switcher{this};
};

}  // namespace Kavari
