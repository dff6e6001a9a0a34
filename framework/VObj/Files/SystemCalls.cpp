#include <VObj/Files/SystemCalls.h>

#include <VObj/Errors/Exceptions.h>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>

namespace VObj::SystemCalls {

namespace {

constinit std::atomic<FaultFunction> currentFaults = nullptr;

[[noreturn]] void Raise(int errorNumber, CUnicodeStringView path) {
    throw CFileException::FromErrno(errorNumber, path);
}

void RaiseAskedFault(CUnicodeStringView path) {
    std::size_t count = 0;
    const FaultFunction faults = currentFaults.load(std::memory_order_relaxed);
    if (const int fault = faults != nullptr ? faults(count) : 0) {
        Raise(fault, path);
    }
}

template <class Call>
auto RetryAfterSignals(Call&& call) {
    auto result = call();
    while (result < 0 && errno == EINTR) {
        result = call();
    }
    return result;
}

void WriteWhole(int file, const void* bytes, std::size_t count, int64_t position, CUnicodeStringView path) {
    const auto* rest = static_cast<const uint8_t*>(bytes);
    while (count > 0) {
        const ssize_t written = RetryAfterSignals([&] { return pwrite(file, rest, count, position); });
        if (written <= 0) {
            Raise(written < 0 ? errno : ENOSPC, path);
        }
        rest += written;
        position += written;
        count -= static_cast<std::size_t>(written);
    }
}

}  // namespace

void SetFaults(FaultFunction faults) noexcept {
    currentFaults.store(faults);
}

int Open(CUnicodeStringView path, int flags) {
    const CString name = ToUtf8(path);
    return RetryAfterSignals([&] { return open(name.c_str(), flags | O_CLOEXEC, 0666); });
}

std::size_t ReadAt(int file, void* buffer, std::size_t count, int64_t position, CUnicodeStringView path) {
    auto* rest = static_cast<uint8_t*>(buffer);
    std::size_t done = 0;
    while (done < count) {
        const ssize_t read = RetryAfterSignals(
            [&] { return pread(file, rest + done, count - done, position + static_cast<int64_t>(done)); });
        if (read < 0) {
            Raise(errno, path);
        }
        if (read == 0) {
            break;
        }
        done += static_cast<std::size_t>(read);
    }
    return done;
}

void WriteAt(int file, const void* bytes, std::size_t count, int64_t position, CUnicodeStringView path) {
    std::size_t allowed = count;
    const FaultFunction faults = currentFaults.load(std::memory_order_relaxed);
    const int fault = faults != nullptr ? faults(allowed) : 0;
    WriteWhole(file, bytes, allowed, position, path);
    if (fault != 0) {
        Raise(fault, path);
    }
}

void Truncate(int file, int64_t length, CUnicodeStringView path) {
    RaiseAskedFault(path);
    if (RetryAfterSignals([&] { return ftruncate(file, length); }) != 0) {
        Raise(errno, path);
    }
}

int64_t Length(int file, CUnicodeStringView path) {
    struct stat status {};
    if (fstat(file, &status) != 0) {
        Raise(errno, path);
    }
    return status.st_size;
}

void Sync(int file, CUnicodeStringView path) {
    RaiseAskedFault(path);
    if (RetryAfterSignals([&] { return fdatasync(file); }) != 0) {
        Raise(errno, path);
    }
}

void SyncFolderOf(CUnicodeStringView path) {
    RaiseAskedFault(path);
    const std::size_t end = path.rfind(u'/');
    const CUnicodeStringView folder = end == CUnicodeStringView::npos ? u"." : path.substr(0, end + 1);
    const int opened = Open(folder, O_RDONLY | O_DIRECTORY);
    if (opened < 0) {
        Raise(errno, folder);
    }
    const int result = RetryAfterSignals([&] { return fsync(opened); });
    const int error = errno;
    close(opened);
    // Some network file systems have no such call for folders.
    if (result != 0 && error != EINVAL) {
        Raise(error, folder);
    }
}

void Rename(CUnicodeStringView from, CUnicodeStringView to) {
    RaiseAskedFault(to);
    if (rename(ToUtf8(from).c_str(), ToUtf8(to).c_str()) != 0) {
        Raise(errno, to);
    }
}

void Unlink(CUnicodeStringView path) {
    RaiseAskedFault(path);
    if (unlink(ToUtf8(path).c_str()) != 0) {
        Raise(errno, path);
    }
}

}  // namespace VObj::SystemCalls
