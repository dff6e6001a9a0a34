#include <VObj/Files/SystemCalls.h>

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/Checksum.h>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>

namespace VObj::SystemCalls {

namespace {

constinit std::atomic<FaultFunction> currentFaults = nullptr;
constinit std::atomic<WitnessFunction> currentWitness = nullptr;
constinit std::atomic<uint64_t> machine = 0;
constinit std::atomic<uint64_t> systemStart = 0;

void Tell(const CChange& change) {
    if (const WitnessFunction witness = currentWitness.load(std::memory_order_relaxed)) {
        witness(change);
    }
}

/// The errno that the next change is to fail with, or 0.
int AskForFault(std::size_t& count) {
    const FaultFunction faults = currentFaults.load(std::memory_order_relaxed);
    return faults != nullptr ? faults(count) : 0;
}

void RaiseAskedFault(CUnicodeStringView path) {
    std::size_t count = 0;
    if (const int fault = AskForFault(count)) {
        Raise(fault, path);
    }
}

CUnicodeStringView FolderOf(CUnicodeStringView path) {
    const std::size_t end = path.find_last_of(u"/\\");
    return end == CUnicodeStringView::npos ? u"." : path.substr(0, end + 1);
}

template <class Call>
void Change(CUnicodeStringView path, Call&& call) {
    RaiseAskedFault(path);
    if (call(NativePath(path).c_str()) != 0) {
        Raise(errno, path);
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

/// Of a file or folder in a folder.
mode_t GetRightsIn(const struct stat& folder, const struct stat& status) {
    return folder.st_mode & (S_ISDIR(status.st_mode) ? 0777 | S_ISGID : 0666);
}

void CallForFolderOf(CUnicodeStringView path, int (*call)(int)) {
    RaiseAskedFault(path);
    const CUnicodeStringView folder = FolderOf(path);
    const int opened = Open(folder, O_RDONLY | O_DIRECTORY);
    if (opened < 0) {
        Raise(errno, folder);
    }
    const int result = RetryAfterSignals([&] { return call(opened); });
    const int error = errno;
    close(opened);
    // Some network file systems have no such call for folders.
    if (result != 0 && error != EINVAL) {
        Raise(error, folder);
    }
}

/// Of what the system says there; 0 when it says nothing.
uint64_t ReadIdentity(const char* path) noexcept {
    std::array<uint8_t, 64> text{};
    const int file = open(path, O_RDONLY | O_CLOEXEC);
    const ssize_t length = file < 0 ? 0 : read(file, text.data(), text.size());
    if (file >= 0) {
        close(file);
    }
    return length > 0 ? Checksum(std::span(text).first(static_cast<std::size_t>(length))) : 0;
}

}  // namespace

void SetFaults(FaultFunction faults) noexcept {
    currentFaults.store(faults);
}

void SetWitness(WitnessFunction witness) noexcept {
    currentWitness.store(witness);
}

uint64_t GetMachine() noexcept {
    if (machine == 0) {
        // Machines and containers that were copied share the first, and new ones may share the other.
        machine = ReadIdentity("/etc/machine-id") ^ ReadIdentity("/proc/sys/kernel/hostname");
    }
    return machine;
}

void SetMachine(uint64_t identity) noexcept {
    machine = identity;
}

uint64_t GetSystemStart() noexcept {
    if (systemStart == 0) {
        systemStart = ReadIdentity("/proc/sys/kernel/random/boot_id");
    }
    return systemStart;
}

void SetSystemStart(uint64_t start) noexcept {
    systemStart = start;
}

/// Stands for the byte 0x80, the next ones for those behind it.
constexpr char16_t FirstByte = 0xDC80;

CString NativePath(CUnicodeStringView path) {
    Verify(path.find(u'\0') == path.npos);  // the system would take what stands before it for the path
    const auto isByte = [](char16_t c) { return c >= FirstByte && c < FirstByte + 0x80; };
    const auto isHighSurrogate = [](char16_t c) { return c >= 0xD800 && c < 0xDC00; };
    CString native;
    std::size_t done = 0;
    for (std::size_t i = 0; i < path.size(); ++i) {
        if (isByte(path[i]) && (i == 0 || !isHighSurrogate(path[i - 1]))) {
            native += ToUtf8(path.substr(done, i - done));
            native += static_cast<char>(path[i]);
            done = i + 1;
        }
    }
    native += ToUtf8(path.substr(done));
    std::ranges::replace(native, '\\', '/');
    return native;
}

CUnicodeString FromNativePath(std::string_view path) {
    if (auto text = TryFromUtf8(path)) {
        return std::move(*text);
    }
    CUnicodeString text;
    while (!path.empty()) {
        std::size_t length = 1;
        std::optional<CUnicodeString> character;
        for (std::size_t i = 1; i <= 4 && !character; ++i) {
            character = TryFromUtf8(path.substr(0, i));
            length = character ? i : 1;
        }
        text += character.value_or(CUnicodeString(1, static_cast<char16_t>(FirstByte + (path[0] & 0x7F))));
        path.remove_prefix(length);
    }
    return text;
}

void Raise(int errorNumber, CUnicodeStringView path) {
    const bool isFolderMissing = errorNumber == ENOENT && access(NativePath(FolderOf(path)).c_str(), F_OK) != 0;
    throw CFileException::FromErrno(isFolderMissing ? ENOTDIR : errorNumber, path);
}

int Open(CUnicodeStringView path, int flags) {
    std::size_t count = 0;
    if (const int fault = (flags & O_CREAT) != 0 ? AskForFault(count) : 0) {
        errno = fault;
        return -1;
    }
    const CString name = NativePath(path);
    const int file = RetryAfterSignals([&] { return open(name.c_str(), flags | O_CLOEXEC, 0666); });
    if (file >= 0 && (flags & O_CREAT) != 0) {
        Tell({CChange::EKind::Create, path});
    }
    return file;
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
    const int fault = AskForFault(allowed);
    WriteWhole(file, bytes, allowed, position, path);
    Tell({CChange::EKind::Write, path, bytes, allowed, position});
    if (fault != 0) {
        Raise(fault, path);
    }
}

void Truncate(int file, int64_t length, CUnicodeStringView path) {
    RaiseAskedFault(path);
    if (RetryAfterSignals([&] { return ftruncate(file, length); }) != 0) {
        Raise(errno, path);
    }
    Tell({.kind = CChange::EKind::SetLength, .path = path, .position = length});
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
    Tell({CChange::EKind::Sync, path});
}

void SyncFile(CUnicodeStringView path) {
    const int file = Open(path, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
    if (file < 0) {
        Raise(errno, path);
    }
    const CRollback closing([file] { close(file); });
    Sync(file, path);
}

void SyncFolderOf(CUnicodeStringView path) {
    CallForFolderOf(path, fsync);
    Tell({CChange::EKind::SyncFolder, path});
}

void SyncFileSystemOf(CUnicodeStringView path) {
    CallForFolderOf(path, syncfs);
    Tell({CChange::EKind::SyncAll, path});
}

uint64_t FileSystemOf(CUnicodeStringView path) {
    struct stat status {};
    if (stat(NativePath(FolderOf(path)).c_str(), &status) != 0) {
        Raise(errno, path);
    }
    return status.st_dev;
}

bool Rename(CUnicodeStringView from, CUnicodeStringView to) {
    RaiseAskedFault(to);
    if (rename(NativePath(from).c_str(), NativePath(to).c_str()) == 0) {
        Tell({.kind = CChange::EKind::Rename, .path = from, .newPath = to});
        return true;
    }
    if (errno != EXDEV) {
        Raise(errno, to);
    }
    return false;
}

bool RenameNew(CUnicodeStringView from, CUnicodeStringView to) {
    RaiseAskedFault(to);
    const CString source = NativePath(from);
    const CString target = NativePath(to);
    int result = renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE);
    if (result != 0 && (errno == EINVAL || errno == ENOSYS)) {
        // Some network file systems can only link. What cannot be linked is a folder, and no folder that holds
        // anything is replaced.
        result = link(source.c_str(), target.c_str());
        if (result == 0) {
            unlink(source.c_str());
        } else if (errno == EPERM) {
            result = rename(source.c_str(), target.c_str());
        }
    }
    if (result == 0) {
        Tell({.kind = CChange::EKind::Rename, .path = from, .newPath = to});
        return true;
    }
    if (errno != EEXIST && errno != ENOTEMPTY) {
        Raise(errno, to);
    }
    return false;
}

void Unlink(CUnicodeStringView path) {
    Change(path, unlink);
    Tell({CChange::EKind::Unlink, path});
}

void MakeFolder(CUnicodeStringView path) {
    Change(path, [](const char* native) { return mkdir(native, 0777); });
    Tell({CChange::EKind::MakeFolder, path});
}

void RemoveFolder(CUnicodeStringView path) {
    Change(path, rmdir);
    Tell({CChange::EKind::Unlink, path});
}

void ChangeMode(CUnicodeStringView path, uint32_t mode) {
    Change(path, [mode](const char* native) { return chmod(native, mode); });
}

void CopyRights(int from, int to, CUnicodeStringView path) {
    RaiseAskedFault(path);
    struct stat status {};
    // The rights come last, since a new owner drops some. Only the administrator may give files
    // away, and some file systems know no rights.
    const bool isCopied = fstat(from, &status) == 0 &&
                          (fchown(to, status.st_uid, status.st_gid) == 0 || errno == EPERM) &&
                          (fchmod(to, status.st_mode & 07777) == 0 || errno == EPERM);
    if (!isCopied) {
        Raise(errno, path);
    }
}

bool HasRightsOfFolder(CUnicodeStringView path) {
    struct stat folder {};
    struct stat status {};
    return stat(NativePath(FolderOf(path)).c_str(), &folder) == 0 && lstat(NativePath(path).c_str(), &status) == 0 &&
           !S_ISLNK(status.st_mode) && (status.st_mode & 07777) == GetRightsIn(folder, status);
}

void TakeRightsOfFolder(int file, CUnicodeStringView path) {
    RaiseAskedFault(path);
    struct stat folder {};
    struct stat status {};
    const bool isKnown = stat(NativePath(FolderOf(path)).c_str(), &folder) == 0 && fstat(file, &status) == 0;
    const mode_t rights = GetRightsIn(folder, status);
    const bool areRight = isKnown && (status.st_mode & 07777) == rights;
    if (!isKnown || (!areRight && fchmod(file, rights) != 0 && errno != EPERM)) {  // some file systems know none
        Raise(errno, path);
    }
}

}  // namespace VObj::SystemCalls
