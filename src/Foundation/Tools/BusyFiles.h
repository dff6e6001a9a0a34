#pragma once

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/File.h>

#include <functional>

/// Files that several processes share: one that somebody else holds is tried again, with growing
/// pauses, until a time-out. All times are in milliseconds.
///
///     CBusyFileAccessSettings settings(1000, &callback);
///     OpenBusyFile(settings, file, path, VObj::EOpen::Update);
///     AccessBusyFile(settings, [&] { loggedFile.Lock(VObj::EOpen::Update); });
namespace VeskTools {

/// Is told of the waiting and does it.
class IBusyFileCallback {
public:
    /// Waits that long; false gives the file up.
    virtual bool OnWait(int32_t milliseconds) = 0;
    /// Enclose every operation, also one that need not wait.
    virtual void OnBeginWaiting() = 0;
    virtual void OnEndWaiting() = 0;

protected:
    ~IBusyFileCallback() = default;
};

/// The pauses of one operation, which it encloses for the callback.
class CWaitTimeSource {
public:
    static constexpr int32_t NoTimeout = -1;

    /// Pauses grow from the minimum to the maximum; the least is 1 ms. The callback may be null.
    CWaitTimeSource(int32_t timeout, int32_t minimum, int32_t maximum, IBusyFileCallback* callback = nullptr);
    CWaitTimeSource(const CWaitTimeSource&) = delete;
    CWaitTimeSource& operator=(const CWaitTimeSource&) = delete;
    ~CWaitTimeSource();

    /// Whether the pauses handed out exceed the time-out; with a time-out of 0 always.
    bool IsTimedOut() const noexcept;
    int32_t GetNextWaitTime() noexcept;
    /// Lets the next pause pass; false when the callback gives up.
    bool Wait();

private:
    int32_t timeout;
    int32_t minimum;
    int32_t maximum;
    int32_t current;
    int64_t elapsed = 0;
    IBusyFileCallback* callback;
};

struct CBusyFileAccessSettings {
    /// Pauses from 100 to 4000 ms, none longer than the time-out, which must not be negative.
    explicit CBusyFileAccessSettings(int32_t timeout, IBusyFileCallback* callback = nullptr);
    CBusyFileAccessSettings(int32_t timeout, IBusyFileCallback* callback, int32_t minimumWait, int32_t maximumWait);

    int32_t timeout;
    int32_t minimumWait;
    int32_t maximumWait;
    IBusyFileCallback* callback;
    /// How often the last operation was tried.
    int32_t attempts = 0;
};

bool IsBusyFileException(const VObj::CFileException& exception) noexcept;

/// Calls `access` until it no longer fails with a busy file. Any other failure, and the last one when
/// the time is up, is the caller's.
void AccessBusyFile(CBusyFileAccessSettings& settings, const std::function<void()>& access);

void OpenBusyFile(CBusyFileAccessSettings& settings, VObj::CFile& file, VObj::CUnicodeStringView path,
                  VObj::EOpen mode);
/// Answers the system error code of a file that stayed busy, or 0. Other failures are raised.
int32_t OpenBusyFileNoThrow(CBusyFileAccessSettings& settings, VObj::CFile& file, VObj::CUnicodeStringView path,
                            VObj::EOpen mode);
/// The same; false when the file stayed busy.
bool TryOpenBusyFile(CBusyFileAccessSettings& settings, VObj::CFile& file, VObj::CUnicodeStringView path,
                     VObj::EOpen mode);
void RemoveBusyFile(CBusyFileAccessSettings& settings, VObj::CUnicodeStringView path);

}  // namespace VeskTools
