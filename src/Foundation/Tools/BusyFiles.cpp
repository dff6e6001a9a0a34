#include "Foundation/Tools/BusyFiles.h"

#include <VObj/Files/FileSystem.h>

#include <algorithm>
#include <chrono>
#include <thread>

namespace VeskTools {

using VObj::EFileCause;
using VObj::Verify;

CWaitTimeSource::CWaitTimeSource(int32_t timeToWait, int32_t shortest, int32_t longest, IBusyFileCallback* waiting)
    : timeout(timeToWait),
      minimum(std::max(shortest, 1)),
      maximum(std::max(longest, 1)),
      current(minimum),
      callback(waiting) {
    Verify(timeToWait >= NoTimeout && shortest >= 0 && shortest <= longest);
    if (callback != nullptr) {
        callback->OnBeginWaiting();
    }
}

CWaitTimeSource::~CWaitTimeSource() {
    if (callback != nullptr) {
        VObj::WarnAndContinue([this] { callback->OnEndWaiting(); });
    }
}

bool CWaitTimeSource::IsTimedOut() const noexcept {
    return timeout == 0 || (timeout != NoTimeout && elapsed > timeout);
}

int32_t CWaitTimeSource::GetNextWaitTime() noexcept {
    // A little more than half the way from the minimum to the current value.
    constexpr int64_t share = 1082269761;
    const int64_t wait = current == minimum ? current : minimum + (((int64_t{current} - minimum + 1) * share) >> 31);
    current = static_cast<int32_t>(std::min(int64_t{current} * 2, int64_t{maximum}));
    elapsed += wait;
    return static_cast<int32_t>(wait);
}

bool CWaitTimeSource::Wait() {
    const int32_t wait = GetNextWaitTime();
    if (callback != nullptr) {
        return callback->OnWait(wait);
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(wait));
    return true;
}

CBusyFileAccessSettings::CBusyFileAccessSettings(int32_t timeToWait, IBusyFileCallback* waiting)
    : CBusyFileAccessSettings(timeToWait, waiting, std::min(timeToWait, 100), std::min(timeToWait, 4000)) {}

CBusyFileAccessSettings::CBusyFileAccessSettings(int32_t timeToWait, IBusyFileCallback* waiting, int32_t shortest,
                                                 int32_t longest)
    : timeout(timeToWait), minimumWait(shortest), maximumWait(longest), callback(waiting) {}

bool IsBusyFileException(const VObj::CFileException& exception) noexcept {
    switch (exception.Cause()) {
        case EFileCause::SharingViolation:
        case EFileCause::LockViolation:
            return true;
        case EFileCause::AccessDenied:
            return exception.OsError() == VObj::OsError::FileExists;
        case EFileCause::Generic:
            return exception.OsError() == VObj::OsError::UserMappedFile;
        default:
            return false;
    }
}

void AccessBusyFile(CBusyFileAccessSettings& settings, const std::function<void()>& access) {
    settings.attempts = 0;
    CWaitTimeSource waiting(settings.timeout, settings.minimumWait, settings.maximumWait, settings.callback);
    for (;;) {
        ++settings.attempts;
        try {
            access();
            return;
        } catch (const VObj::CFileException& exception) {
            if (!IsBusyFileException(exception) || waiting.IsTimedOut() || !waiting.Wait()) {
                throw;
            }
        }
    }
}

void OpenBusyFile(CBusyFileAccessSettings& settings, VObj::CFile& file, VObj::CUnicodeStringView path,
                  VObj::EOpen mode) {
    AccessBusyFile(settings, [&] { file.Open(path, mode); });
}

int32_t OpenBusyFileNoThrow(CBusyFileAccessSettings& settings, VObj::CFile& file, VObj::CUnicodeStringView path,
                            VObj::EOpen mode) {
    try {
        OpenBusyFile(settings, file, path, mode);
        return 0;
    } catch (const VObj::CFileException& exception) {
        if (!IsBusyFileException(exception)) {
            throw;
        }
        return exception.OsError();
    }
}

bool TryOpenBusyFile(CBusyFileAccessSettings& settings, VObj::CFile& file, VObj::CUnicodeStringView path,
                     VObj::EOpen mode) {
    return OpenBusyFileNoThrow(settings, file, path, mode) == 0;
}

void RemoveBusyFile(CBusyFileAccessSettings& settings, VObj::CUnicodeStringView path) {
    AccessBusyFile(settings, [&] { VObj::FileSystem::Remove(path); });
}

}  // namespace VeskTools
