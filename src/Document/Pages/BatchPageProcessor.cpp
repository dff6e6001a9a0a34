#include "Document/Pages/BatchPageProcessor.h"

#include "Document/Batch/Batch.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageLocks.h"
#include "Foundation/ForeignCalls.h"
#include "Foundation/Interfaces/UndoGroup.h"
#include "Library/KavariOptions.h"

#include <VObj/Errors/MessageHandler.h>

namespace Kavari {

using State = TPageProcessingState;

/// Collects what the work on a page has to say.
class CBatchPageProcessor::CPageProcessingMessageHandler final : public VObj::CMessageHandler {
public:
    explicit CPageProcessingMessageHandler(CBatchPageProcessor& usingProcessor) : processor(usingProcessor) {}

    VObj::EAnswer ShowMessage(VObj::CUnicodeStringView text, VObj::EButtons buttons) override {
        if (!processor.keepsTexts) {
            const VObj::CMessageHandlerSwitcher asBefore(previous);
            return previous->ShowMessage(text, buttons);
        }
        processor.texts.emplace_back(text);
        return GetDefaultReturnValue(buttons);
    }

    void OnWarning(const std::exception& exception) override {
        if (dynamic_cast<const VObj::CUserException*>(&exception) != nullptr) {
            return;
        }
        processor.messages.push_back(MakeErrorText(exception));
        if (processor.listener) {
            const VObj::CMessageHandlerSwitcher asBefore(previous);
            CallForeign([this] { processor.listener->OnPageMessage(*processor.page, processor.messages.back()); });
        }
    }

private:
    CBatchPageProcessor& processor;
    VObj::CMessageHandler* const previous = Current();
    const VObj::CMessageHandlerSwitcher switcher{this};
};

void CBatchPageProcessor::AttachPage(CBatchPage& attachedPage, IProcessingCallback& usedCallback,
                                     IPageProcessingListener* usedListener) {
    DetachPage();
    VObj::Verify(attachedPage.IsDeleted() || &attachedPage.GetDocument() == &document);
    page = VObj::CPtr<CBatchPage>(&attachedPage);
    state = State::Processed;
    messages.clear();
    texts.clear();
    if (!page->IsDeleted()) {
        callback = VObj::CPtr<IProcessingCallback>(&usedCallback);
        listener = VObj::CPtr<IPageProcessingListener>(usedListener);
        OnPageAttached();
    }
}

void CBatchPageProcessor::DetachPage() noexcept {
    page = nullptr;
    callback = nullptr;
    listener = nullptr;
}

bool CBatchPageProcessor::CanProcess() const {
    return !page->IsDeleted() && state != State::Cancelled && state != State::NotProcessable;
}

void CBatchPageProcessor::SetState(State newState) noexcept {
    if (state == State::Processed || newState == State::Cancelled) {
        state = newState;
    }
}

void CBatchPageProcessor::LookForCancellation() {
    if (!callback) {
        return;
    }
    if (!callback->IsCancelled()) {
        callback->ProcessMessages();
    }
    if (callback->IsCancelled()) {
        SetState(State::Cancelled);
    }
}

State CBatchPageProcessor::RunOnPage() {
    LookForCancellation();
    if (!CanProcess()) {
        SetState(State::Skipped);
        return state;
    }
    try {
        CBatchPagesLock lock;
        if (NeedsPageLock()) {
            lock.AddPages({page});
        } else {
            CheckNotLockedByOthers();
        }
        Work();
        lock.Release();
    } catch (const VObj::CCheckException& exception) {
        if (exception.Is(ERR_KV_SOME_PAGES_ARE_LOCKED) && NeedsPageLock()) {
            SetState(State::Failed);
        } else if (!exception.Is(ERR_KV_SOME_PAGES_ARE_DELETED)) {
            throw;
        }
    }
    LookForCancellation();
    return state;
}

void CBatchPageProcessor::CheckNotLockedByOthers() const {
    if (page->IsLocked() && !page->IsLockHeld()) {
        VObj::GenerateCheck(ERR_KV_SOME_PAGES_ARE_LOCKED, GetKavariOptions()->GetProgramName());
    }
}

void CBatchPageProcessor::Work() {
    const CUndoStackGroup group(*page);
    if (!CanProcess()) {  // it may have changed before it was locked
        SetState(State::Skipped);
        return;
    }
    const CPageProcessingMessageHandler handler(*this);
    bool isNeeded = false;
    const bool isKnown = VObj::WarnAndContinue([&] {
        BeforeProcessing();
        CBatchPagesLock lock(*page);
        isNeeded = NeedsProcessing();
        lock.Release();
    });
    if (isNeeded && isKnown) {
        WorkOnNeededPage();
        return;
    }
    if (isKnown) {
        SetState(State::Skipped);
    } else {
        StoreMessages();
    }
    OnPageProcessed(false);
}

void CBatchPageProcessor::OnPageProcessed(bool /*hasSucceeded*/) {
    document.OnPageProcessed();
}

void CBatchPageProcessor::WorkOnNeededPage() {
    if (listener) {
        CallForeign([this] { listener->OnPageStarted(*page); });
    }
    const bool hasSucceeded = VObj::WarnAndContinue([this] { ProcessPage(); });
    StoreMessages();
    OnPageProcessed(hasSucceeded);
    if (listener) {
        CallForeign([this] { listener->OnPageFinished(*page); });
    }
}

/// The remark on a corrected resolution stays in any case. What was only said of a page is no step of undo.
void CBatchPageProcessor::StoreMessages() {
    if (!StoresWarnings()) {
        return;
    }
    CBatchPagesLock lock(*page);
    page->EditWithoutUndo([this](CBatchPageAttributes& record) {
        if (!KeepsOldWarnings()) {
            record.errors.clear();
            std::erase_if(record.warnings, [](const auto& warning) { return !warning->IsResolutionCorrected(); });
        }
        record.errors.insert(record.errors.end(), messages.begin(), messages.end());
        for (const VObj::CUnicodeString& text : texts) {
            AddMessageWarning(record.warnings, text);
        }
    });
    messages.clear();
    texts.clear();
    lock.Release();
}

}  // namespace Kavari
