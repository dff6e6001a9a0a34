#include <VObj/Files/File.h>

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>

#include <fcntl.h>
#include <pthread.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <mutex>
#include <set>

namespace VObj {

namespace {

constexpr int MostOpenAttempts = 100;

/// A process that is forked would share not only the files that are open, but their locks: what the one gives back the
/// other would lose, and what its parent held would stay locked after that one's end. So it gets openings of its own,
/// without a lock. Where they can't be had, the files stay shared. So do folders, which are only held to show that
/// somebody needs them.
class COpenFiles {
public:
    static COpenFiles& Get() {
        static COpenFiles& files = *new COpenFiles;
        return files;
    }

    void Add(int descriptor) {
        const std::lock_guard lock(mutex);
        descriptors.insert(descriptor);
    }
    void Remove(int descriptor) {
        const std::lock_guard lock(mutex);
        descriptors.erase(descriptor);
    }

private:
    std::mutex mutex;
    std::set<int> descriptors;

    static int WatchForks() {
        return pthread_atfork([] { Get().mutex.lock(); }, [] { Get().mutex.unlock(); },
                              [] {
                                  Get().OpenAnew();
                                  Get().mutex.unlock();
                              });
    }
    /// From the start, so that whoever else watches forks finds the files as they will be.
    static inline const int watching = WatchForks();

    void OpenAnew() const {
        for (const int descriptor : descriptors) {
            struct stat status {};
            if (fstat(descriptor, &status) != 0 || !S_ISREG(status.st_mode)) {
                continue;
            }
            const CString path = "/proc/self/fd/" + std::to_string(descriptor);
            const int own = open(path.c_str(), (fcntl(descriptor, F_GETFL) & O_ACCMODE) | O_CLOEXEC);
            if (own >= 0) {
                dup3(own, descriptor, O_CLOEXEC);
                close(own);
            }
        }
    }
};

/// As the calls of the system do.
int OpenFile(CUnicodeStringView path, int flags) {
    const int descriptor = SystemCalls::Open(path, flags);
    if (descriptor >= 0) {
        COpenFiles::Get().Add(descriptor);
    }
    return descriptor;
}
int CloseFile(int descriptor) noexcept {
    COpenFiles::Get().Remove(descriptor);
    return close(descriptor);
}

bool MayCreate(EOpen mode) {
    return mode != EOpen::Read && mode != EOpen::Update;
}

/// A pipe must not keep anybody waiting.
int OpenFlags(EOpen mode, EBelongs belongs) {
    int flags = O_NONBLOCK | (mode == EOpen::Read ? O_RDONLY : O_RDWR);
    if (belongs == EBelongs::ToFolder) {
        return flags | O_NOFOLLOW;  // made in another way
    }
    flags |= MayCreate(mode) ? O_CREAT : 0;
    return flags | (mode == EOpen::CreateNew ? O_EXCL : 0);
}

struct stat StatusOf(int descriptor, CUnicodeStringView path) {
    struct stat status {};
    if (fstat(descriptor, &status) != 0) {
        SystemCalls::Raise(errno, path);
    }
    return status;
}

std::pair<uint64_t, uint64_t> DeviceAndNumber(const struct stat& status) {
    return {status.st_dev, status.st_ino};
}

/// Of the file that the path names now.
std::optional<struct stat> FindStatus(const CString& path) {
    struct stat status {};
    return stat(path.c_str(), &status) == 0 ? std::optional(status) : std::nullopt;
}

CTime ChangeTime(const struct stat& status) {
    return {status.st_ctim.tv_sec * int64_t{1'000'000'000} + status.st_ctim.tv_nsec};
}

}  // namespace

CFile::~CFile() {
    if (IsOpen()) {
        WarnAndContinue([this] { Close(); });
    }
}

void CFile::Open(CUnicodeStringView path, EOpen mode, EBelongs belongs) {
    Verify(!IsOpen());
    position = 0;
    isWritable = isExclusive = mode != EOpen::Read;
    CRollback closing([this] { CloseDescriptor(); });
    for (int attempts = 1; !OpenNamed(path, mode, belongs); ++attempts) {
        CloseDescriptor();
        if (attempts == MostOpenAttempts) {
            throw CFileException(EFileCause::SharingViolation, OsError::SharingViolation, name);
        }
    }
    if (mode == EOpen::Create && GetLength() != 0) {
        SetLength(0);
    }
    closing.Commit();
}

/// False when the file was made, deleted or replaced by somebody else meanwhile, so that it is not the one asked for.
bool CFile::OpenNamed(CUnicodeStringView path, EOpen mode, EBelongs belongs) {
    SetName(path);
    if (belongs == EBelongs::ToFolder && mode == EOpen::CreateNew) {
        if (!MakeInFolder(path)) {
            SystemCalls::Raise(EEXIST, path);
        }
        return true;
    }
    descriptor = OpenFile(path, OpenFlags(mode, belongs));
    if (descriptor < 0) {
        if (errno == ENOENT && belongs == EBelongs::ToFolder && MayCreate(mode)) {
            return MakeInFolder(path);
        }
        SystemCalls::Raise(errno, path);
    }
    const struct stat status = StatusOf(descriptor, name);
    if (!S_ISREG(status.st_mode) && !S_ISDIR(status.st_mode)) {
        SystemCalls::Raise(EACCES, path);
    }
    deviceAndNumber = DeviceAndNumber(status);
    if (!TakeLock()) {
        throw CFileException(EFileCause::SharingViolation, OsError::SharingViolation, name);
    }
    return IsStillNamed();
}

bool CFile::MakeInFolder(CUnicodeStringView path) {
    if (FileSystem::IsInUnnamedFolder(path)) {
        return OpenNew(path, path, EBelongs::ToFolder);
    }
    OpenUnnamed(path, EBelongs::ToFolder);
    CRollback deleting([this] { Delete(); });
    if (!TakeName(path, false)) {
        return false;
    }
    deleting.Commit();
    return true;
}

void CFile::OpenUnnamed(CUnicodeStringView path, EBelongs belongs) {
    while (!OpenNew(FileSystem::NewUnnamedPath(path), path, belongs)) {
    }
}

/// False when somebody took it for the remains of a killed process before it was locked.
bool CFile::OpenNew(CUnicodeStringView newPath, CUnicodeStringView path, EBelongs belongs) {
    Verify(!IsOpen());
    position = 0;
    isWritable = isExclusive = true;
    CRollback deleting([this] {
        if (IsOpen()) {
            Delete();
        }
    });
    SetName(newPath);
    descriptor = OpenFile(name, O_RDWR | O_CREAT | O_EXCL);
    if (descriptor < 0) {
        SystemCalls::Raise(errno, path);
    }
    const struct stat status = StatusOf(descriptor, name);
    deviceAndNumber = DeviceAndNumber(status);
    changeTimeWhenLocked = ChangeTime(status);
    const bool isNobodyElseHere = newPath == path;
    if (!TakeLock() || (!isNobodyElseHere && !IsStillNamed())) {
        CloseDescriptor();
        return false;
    }
    if (belongs == EBelongs::ToFolder) {
        SystemCalls::TakeRightsOfFolder(descriptor, name);
    }
    deleting.Commit();
    return true;
}

bool CFile::TakeName(CUnicodeStringView path, bool mayReplace) {
    Verify(IsOpen());
    if (!mayReplace && !SystemCalls::RenameNew(name, path)) {
        return false;
    }
    if (mayReplace && !SystemCalls::Rename(name, path)) {
        SystemCalls::Raise(EXDEV, path);
    }
    SetName(path);
    return IsStillNamed() || mayReplace;
}

void CFile::SetName(CUnicodeStringView path) {
    name = path;
    nativeName = SystemCalls::NativePath(path);
}

void CFile::Close() {
    Verify(IsOpen());
    Unlock();
    if (CloseFile(std::exchange(descriptor, -1)) != 0 && errno != EINTR) {
        throw CFileException::FromErrno(errno, name);
    }
}

void CFile::Flush() {
    SystemCalls::Sync(descriptor, name);
}

void CFile::StartFlush() const noexcept {
    sync_file_range(descriptor, 0, 0, SYNC_FILE_RANGE_WRITE);  // where that can't be had, the flush does it all
}

void CFile::Delete() {
    Verify(IsOpen());
    if (IsInPlace()) {  // another file at the path is another's
        SystemCalls::Unlink(name);
    }
    Close();
}

void CFile::CopyRightsOf(const CFile& other) {
    SystemCalls::CopyRights(other.descriptor, descriptor, name);
}

void CFile::TakeRightsOfFolder(CUnicodeStringView path) {
    SystemCalls::TakeRightsOfFolder(descriptor, path);
}

void CFile::Abandon() noexcept {
    if (IsOpen()) {
        CloseFile(std::exchange(descriptor, -1));
    }
}

void CFile::Unlock() {
    // Explicitly, since a process forked meanwhile may share the open file and would keep its lock.
    struct flock lock {};
    lock.l_type = F_UNLCK;
    fcntl(descriptor, F_OFD_SETLK, &lock);
}

bool CFile::TryLockAgain() {
    Verify(IsOpen());
    if (!TakeLock()) {
        throw CFileException(EFileCause::SharingViolation, OsError::SharingViolation, name);
    }
    if (!IsStillNamed()) {
        Unlock();
        return false;
    }
    return true;
}

bool CFile::TryLockAgain(EOpen mode) {
    const bool isToWrite = mode != EOpen::Read;
    if (isToWrite && !isWritable) {
        return false;
    }
    isExclusive = isToWrite;
    return TryLockAgain();
}

bool CFile::CanBeLocked(EOpen mode) const {
    struct flock lock {};
    lock.l_type = mode == EOpen::Read ? F_RDLCK : F_WRLCK;
    return fcntl(descriptor, F_OFD_GETLK, &lock) == 0 && lock.l_type == F_UNLCK;
}

COptional<int64_t> CFile::FindLength() const {
    const struct stat status = StatusOf(descriptor, name);
    return status.st_nlink != 0 ? COptional<int64_t>(status.st_size) : std::nullopt;
}

bool CFile::IsInPlace() const {
    const auto named = IsOpen() ? FindStatus(nativeName) : std::nullopt;
    return named && DeviceAndNumber(*named) == deviceAndNumber;
}

CTime CFile::GetChangeTime() const {
    return ChangeTime(StatusOf(descriptor, name));
}

/// The lock belongs to this opening, not to the process. False when somebody else is in the way.
bool CFile::TakeLock() {
    struct flock lock {};
    lock.l_type = isExclusive ? F_WRLCK : F_RDLCK;
    if (fcntl(descriptor, F_OFD_SETLK, &lock) == 0) {
        return true;
    }
    if (errno == EAGAIN || errno == EACCES) {
        return false;
    }
    if (!isExclusive) {
        return true;  // a file system without locks can still be read
    }
    throw CFileException::FromErrno(errno, name);
}

bool CFile::IsStillNamed() {
    const auto named = FindStatus(nativeName);
    if (!named || DeviceAndNumber(*named) != deviceAndNumber) {
        return false;
    }
    changeTimeWhenLocked = ChangeTime(*named);
    return true;
}

void CFile::CloseDescriptor() noexcept {
    if (descriptor >= 0) {
        Unlock();
        CloseFile(std::exchange(descriptor, -1));
    }
}

void CFile::Seek(int64_t newPosition) {
    Verify(newPosition >= 0);
    position = newPosition;
}

int64_t CFile::GetLength() const {
    return SystemCalls::Length(descriptor, name);
}

void CFile::SetLength(int64_t length) {
    SystemCalls::Truncate(descriptor, length, name);
}

std::size_t CFile::Read(void* buffer, std::size_t count) {
    const std::size_t read = SystemCalls::ReadAt(descriptor, buffer, count, position, name);
    position += static_cast<int64_t>(read);
    return read;
}

void CFile::Write(const void* bytes, std::size_t count) {
    SystemCalls::WriteAt(descriptor, bytes, count, position, name);
    position += static_cast<int64_t>(count);
}

}  // namespace VObj
