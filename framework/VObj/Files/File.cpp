#include <VObj/Files/File.h>

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace VObj {

namespace {

int OpenFlags(EOpen mode) {
    switch (mode) {
        case EOpen::Read:
            return O_RDONLY;
        case EOpen::Update:
            return O_RDWR;
        case EOpen::UpdateOrCreate:
        case EOpen::Create:
            return O_RDWR | O_CREAT;
        case EOpen::CreateNew:
            break;
    }
    return O_RDWR | O_CREAT | O_EXCL;
}

[[noreturn]] void RaiseOpenFailure(int errorNumber, CUnicodeStringView path) {
    if (errorNumber == ENOENT && !FileSystem::AccessDir(FileSystem::GetDrivePath(path))) {
        errorNumber = ENOTDIR;
    }
    throw CFileException::FromErrno(errorNumber, path);
}

}  // namespace

CFile::~CFile() {
    if (IsOpen()) {
        WarnAndContinue([this] { Close(); });
    }
}

void CFile::Open(CUnicodeStringView path, EOpen mode) {
    Verify(!IsOpen());
    name = path;
    position = 0;
    isExclusive = mode != EOpen::Read;
    // A file that was deleted or replaced between opening and locking is not the one asked for.
    do {
        CloseDescriptor();
        descriptor = SystemCalls::Open(path, OpenFlags(mode));
        if (descriptor < 0) {
            RaiseOpenFailure(errno, path);
        }
        if (!TakeLock()) {
            CloseDescriptor();
            throw CFileException(EFileCause::SharingViolation, OsError::SharingViolation, name);
        }
    } while (!IsStillNamed());
    if (mode == EOpen::Create && GetLength() != 0) {
        try {
            SetLength(0);
        } catch (...) {
            CloseDescriptor();
            throw;
        }
    }
}

void CFile::Close() {
    Verify(IsOpen());
    Unlock();
    const int closed = std::exchange(descriptor, -1);
    if (close(closed) != 0 && errno != EINTR) {
        throw CFileException::FromErrno(errno, name);
    }
}

void CFile::Flush() {
    SystemCalls::Sync(descriptor, name);
}

void CFile::Unlock() {
    // Explicitly, since a process forked meanwhile shares the open file and would keep its lock.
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
    const int error = errno;
    CloseDescriptor();
    throw CFileException::FromErrno(error, name);
}

bool CFile::IsStillNamed() const {
    struct stat opened {};
    struct stat named {};
    return fstat(descriptor, &opened) == 0 && stat(ToUtf8(name).c_str(), &named) == 0 &&
           opened.st_dev == named.st_dev && opened.st_ino == named.st_ino;
}

void CFile::CloseDescriptor() noexcept {
    if (descriptor >= 0) {
        Unlock();
        close(std::exchange(descriptor, -1));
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
