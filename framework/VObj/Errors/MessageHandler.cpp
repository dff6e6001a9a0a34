#include <VObj/Errors/MessageHandler.h>

#include <atomic>
#include <cstdio>

namespace VObj {

namespace {

constinit std::atomic<CMessageHandler*> processHandler = nullptr;
constinit thread_local CMessageHandler* threadHandler = nullptr;

CMessageHandler& BuiltInHandler() {
    // Never destroyed: warnings may come until the very end of the process.
    static auto* const handler = new CMessageHandler;
    return *handler;
}

void WriteLine(const char* kind, const char* text) noexcept {
    std::fprintf(stderr, "%s%s\n", kind, text);
}

}  // namespace

CMessageHandler::~CMessageHandler() = default;

EAnswer CMessageHandler::ShowMessage(CUnicodeStringView text, EButtons buttons) {
    WriteLine("", ToUtf8(text).c_str());
    return GetDefaultReturnValue(buttons);
}

void CMessageHandler::OnWarning(const std::exception& exception) {
    WriteLine("warning: ", exception.what());
}

EAnswer CMessageHandler::GetDefaultReturnValue(EButtons buttons) noexcept {
    switch (buttons) {
        case EButtons::Ok:
            return EAnswer::Ok;
        case EButtons::YesNo:
            return EAnswer::No;
        case EButtons::AbortRetryIgnore:
            return EAnswer::Abort;
        case EButtons::OkCancel:
        case EButtons::YesNoCancel:
        case EButtons::RetryCancel:
            break;
    }
    return EAnswer::Cancel;
}

CMessageHandler* CMessageHandler::Current() noexcept {
    CMessageHandler* const shared = processHandler.load();
    return threadHandler != nullptr ? threadHandler : shared != nullptr ? shared : &BuiltInHandler();
}

void CMessageHandler::SetProcessHandler(CMessageHandler* handler) noexcept {
    processHandler.store(handler);
}

CMessageHandlerSwitcher::CMessageHandlerSwitcher(CMessageHandler* handler) noexcept
    : previous(std::exchange(threadHandler, handler)) {}

CMessageHandlerSwitcher::~CMessageHandlerSwitcher() {
    threadHandler = previous;
}

EAnswer ShowMessage(CUnicodeStringView text, EButtons buttons) {
    return CMessageHandler::Current()->ShowMessage(text, buttons);
}

void Warning(const std::exception& exception) noexcept {
    try {
        CMessageHandler::Current()->OnWarning(exception);
    } catch (...) {
        WriteLine("warning: ", exception.what());
    }
}

void WarnOfCaught() noexcept {
    try {
        throw;
    } catch (const std::exception& exception) {
        Warning(exception);
    } catch (...) {
        Warning(std::bad_exception());
    }
}

void Trace(CUnicodeStringView text) noexcept {
    try {
        WriteLine("trace: ", ToUtf8(text).c_str());
    } catch (...) {
        WriteLine("trace: ", "(no memory for the text)");
    }
}

}  // namespace VObj
