#pragma once

#include <VObj/Errors/Exceptions.h>

/// Where messages, questions and warnings go. Each thread may have a handler of its own, for the
/// scope of a `CMessageHandlerSwitcher`; the process's handler serves all others. Without one the
/// texts are written to the standard error output and every question gets its default answer, so
/// nothing ever waits for a user who is not there.
namespace VObj {

/// The answers to a question and the buttons it offers; hosts know the numbers.
enum class EAnswer : int32_t { None = 0, Ok = 1, Cancel = 2, Abort = 3, Retry = 4, Ignore = 5, Yes = 6, No = 7 };
enum class EButtons : int32_t {
    Ok = 0,
    OkCancel = 1,
    AbortRetryIgnore = 2,
    YesNoCancel = 3,
    YesNo = 4,
    RetryCancel = 5
};

class VOBJ_API CMessageHandler {
public:
    virtual ~CMessageHandler();

    /// A text for the user with the buttons to choose from.
    virtual EAnswer ShowMessage(CUnicodeStringView text, EButtons buttons);
    /// An exception that does not stop the work.
    virtual void OnWarning(const std::exception& exception);

    /// The answer that changes least: cancel where there is one, else no, else ok.
    static EAnswer GetDefaultReturnValue(EButtons buttons) noexcept;
    /// The handler of this thread, or else the process's; never null.
    static CMessageHandler* Current() noexcept;
    /// Sets the process's handler, which must outlive its use; null restores the built-in one.
    static void SetProcessHandler(CMessageHandler* handler) noexcept;
};

/// Makes a handler the current one of this thread until the scope ends.
class VOBJ_API CMessageHandlerSwitcher {
public:
    explicit CMessageHandlerSwitcher(CMessageHandler* handler) noexcept;
    CMessageHandlerSwitcher(const CMessageHandlerSwitcher&) = delete;
    CMessageHandlerSwitcher& operator=(const CMessageHandlerSwitcher&) = delete;
    ~CMessageHandlerSwitcher();

private:
    CMessageHandler* previous;
};

/// Asks the current handler.
VOBJ_API EAnswer ShowMessage(CUnicodeStringView text, EButtons buttons);

}  // namespace VObj
