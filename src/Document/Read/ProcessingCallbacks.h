#pragma once

#include "Document/Read/ProcessingTips.h"

/// What stands between the engine's callbacks and the library's own.
namespace Kavari {

/// Whoever has a page analysed or recognised. It is called on the thread that does the work.
class IDPLayoutProcessorCallback {
public:
    virtual void ProcessMessages() = 0;
    virtual bool IsCancelled() = 0;
    /// From 0 to 100.
    virtual void SetProgress(int32_t percent) = 0;
    virtual void AddTip(CDocumentProcessingTip tip) = 0;
    virtual void AddText(VObj::CUnicodeStringView text) = 0;
    /// What is being worked on, to be shown: 0, 1 or 2 says how.
    virtual void OnProcessRect(int32_t kind, const VObj::CRect& rect) = 0;
    virtual void OnUserPatternChanged() = 0;

protected:
    ~IDPLayoutProcessorCallback() = default;
};

/// Hands what the engine reports to such a callback, for as long as this exists: an engine that keeps the callback
/// longer talks to nobody.
class CDPLayoutProcessorCallbackCaller {
public:
    /// Both outlive this.
    CDPLayoutProcessorCallbackCaller(CDocumentProcessingTipsHandler& tips, IDPLayoutProcessorCallback& callback)
        : translator(VObj::Make<CCallbacksTranslator>(tips, callback)) {}
    CDPLayoutProcessorCallbackCaller(const CDPLayoutProcessorCallbackCaller&) = delete;
    CDPLayoutProcessorCallbackCaller& operator=(const CDPLayoutProcessorCallbackCaller&) = delete;
    ~CDPLayoutProcessorCallbackCaller() { translator->Detach(); }

    VObj::CPtr<DocumentProcessing::IProcessingCallback> GetCallback() const { return translator; }

private:
    class CCallbacksTranslator final : public DocumentProcessing::IProcessingCallback {
    public:
        CCallbacksTranslator(CDocumentProcessingTipsHandler& usedTips, IDPLayoutProcessorCallback& usedCallback)
            : tips(&usedTips), callback(&usedCallback) {}

        void Detach() noexcept { callback = nullptr; }

        bool OnProgress(int32_t percent) override {
            constexpr int32_t onlyAsking = -1;
            return Tell([&] {
                if (percent != onlyAsking) {
                    callback->SetProgress(percent);
                }
            });
        }
        bool OnTip(DocumentProcessing::ETip tip, VObj::CUnicodeStringView text,
                   DocumentProcessing::IBlock* block) override {
            return Tell([&] {
                if (auto shown = tips->Translate(tip, text, block)) {
                    callback->AddTip(std::move(*shown));
                }
            });
        }
        bool OnRects(int32_t kind, const VObj::CArray<VObj::CRect>& rects) override {
            return Tell([&] {
                for (const VObj::CRect& rect : rects) {
                    callback->OnProcessRect(kind, rect);
                }
            });
        }
        bool OnPatternTrained() override {
            return Tell([&] { callback->OnUserPatternChanged(); });
        }

    private:
        CDocumentProcessingTipsHandler* tips;
        /// Null once nobody listens.
        IDPLayoutProcessorCallback* callback;

        template <class News>
        bool Tell(News&& news) {
            if (callback == nullptr) {
                return true;
            }
            news();
            callback->ProcessMessages();
            return !callback->IsCancelled();
        }
    };

    const VObj::CPtr<CCallbacksTranslator> translator;
};

/// Gives a step its share of the progress of the whole: `SetRange(20)` before the first step and `SetRange(80)` before
/// the second make it go from 0 to 20 and from 20 to 100. One may stand on another.
class CMultiDPProcessingCallback final : public DocumentProcessing::IProcessingCallback {
public:
    /// The callback of the whole may be null.
    explicit CMultiDPProcessingCallback(VObj::CPtr<DocumentProcessing::IProcessingCallback> callbackOfWhole)
        : whole(std::move(callbackOfWhole)) {}

    /// The share of the step that comes now, in percent.
    void SetRange(int32_t percent) {
        VObj::Verify(percent >= 0 && percent <= 100);
        base += range;
        range = percent;
    }
    /// Whether any answer was to stop.
    bool IsCancelled() const noexcept { return isCancelled; }

    bool OnProgress(int32_t percent) override {
        constexpr int32_t onlyAsking = -1;
        const int32_t done = percent == onlyAsking ? onlyAsking : base + percent * range / 100;
        VObj::Verify(done <= 100);
        return Remember(!whole || whole->OnProgress(done));
    }
    bool OnTip(DocumentProcessing::ETip tip, VObj::CUnicodeStringView text,
               DocumentProcessing::IBlock* block) override {
        return Remember(!whole || whole->OnTip(tip, text, block));
    }
    bool OnRects(int32_t kind, const VObj::CArray<VObj::CRect>& rects) override {
        return Remember(!whole || whole->OnRects(kind, rects));
    }
    bool OnPatternTrained() override { return Remember(!whole || whole->OnPatternTrained()); }

private:
    const VObj::CPtr<DocumentProcessing::IProcessingCallback> whole;
    int32_t base = 0;
    int32_t range = 0;
    bool isCancelled = false;

    bool Remember(bool goesOn) noexcept {
        isCancelled = isCancelled || !goesOn;
        return goesOn;
    }
};

}  // namespace Kavari
