#pragma once

#include <Kavari/IProcessingCallback.h>

#include <VObj/Errors/Exceptions.h>

#include <unistd.h>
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

/// Shows messages and, on a terminal, how far the work is. Asks to stop after Ctrl-C.
class CHostCallback final : public Kavari::IProcessingCallback {
public:
    /// Whoever has a listener that tells more wants no percentage.
    explicit CHostCallback(bool hasPercentage = true) : isShowing(hasPercentage && isatty(STDERR_FILENO) != 0) {}
    ~CHostCallback() override { HidePercentage(); }

    void ProcessMessages() override {}
    bool IsCancelled() override { return CInterruptible::IsInterrupted(); }
    void SetProgress(int32_t percent) override {
        if (percent == 100) {
            HidePercentage();
        } else if (isShowing) {
            std::fprintf(stderr, "\r%3d %%", percent);
        }
    }
    void ReportMessage(const Kavari::CProcessingMessage& message) override {
        HidePercentage();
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
    const bool isShowing;

    void HidePercentage() const {
        if (isShowing) {
            std::fprintf(stderr, "\r\033[K");
        }
    }
};

}  // namespace Host
