#pragma once

#include <Kavari/IProcessingCallback.h>

#include <VObj/Errors/Exceptions.h>

#include <csignal>
#include <cstdio>

namespace Host {

inline constinit const VObj::TError<0> Interrupted{u"HOST_INTERRUPTED", u"Interrupted."};
inline constinit const VObj::TError<0> Unfinished{u"HOST_UNFINISHED", u"This was not done for all pages."};

/// Has Ctrl-C end the work, for a scope, instead of the program.
class CInterruptible {
public:
    CInterruptible() { isInterrupted = 0; }
    CInterruptible(const CInterruptible&) = delete;
    CInterruptible& operator=(const CInterruptible&) = delete;
    ~CInterruptible() { std::signal(SIGINT, previous); }

    static bool IsInterrupted() noexcept { return isInterrupted != 0; }
    /// To be called when the work has ended: a script must not take a part of it for all.
    static void Check() {
        if (IsInterrupted()) {
            VObj::GenerateCheck(Interrupted);
        }
    }

private:
    static inline volatile std::sig_atomic_t isInterrupted = 0;
    void (*const previous)(int) = std::signal(SIGINT, [](int) { isInterrupted = 1; });
};

/// Shows messages, and asks to stop after Ctrl-C.
class CHostCallback final : public Kavari::IProcessingCallback {
public:
    void ProcessMessages() override {}
    bool IsCancelled() override { return CInterruptible::IsInterrupted(); }
    void SetProgress(int32_t) override {}
    void ReportMessage(const Kavari::CProcessingMessage& message) override {
        std::fprintf(stderr, "%s\n", VObj::ToUtf8(message.text).c_str());
        hasFailed = hasFailed || message.kind == Kavari::EMessageKind::Error;
    }
    void BeginStage() override {}
    void EndStage() override {}

    /// To be called when the work has ended, where it reports errors instead of raising them.
    void Check() const {
        if (hasFailed) {
            VObj::GenerateCheck(Unfinished);
        }
    }

private:
    bool hasFailed = false;
};

}  // namespace Host
