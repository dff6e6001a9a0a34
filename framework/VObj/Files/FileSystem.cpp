#include <VObj/Files/FileSystem.h>

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/ReplacedFile.h>
#include <VObj/Files/SystemCalls.h>
#include <VObj/Files/TempFile.h>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>

namespace VObj::FileSystem {

namespace {

std::filesystem::path Native(CUnicodeStringView path) {
    return SystemCalls::NativePath(path);
}

[[noreturn]] void RaiseSharingViolation(CUnicodeStringView path) {
    throw CFileException(EFileCause::SharingViolation, OsError::SharingViolation, CUnicodeString(path));
}

/// Takes a file that is to leave its path. One that may not be written can only be shared: whoever
/// reads it keeps what he opened.
void Hold(CFile& file, CUnicodeStringView path) {
    const bool isWritable = access(SystemCalls::NativePath(path).c_str(), W_OK) == 0;
    file.Open(path, isWritable ? EOpen::Update : EOpen::Read);
}

/// The entry itself, also when it is a link.
std::filesystem::file_type EntryType(CUnicodeStringView path) {
    std::error_code error;
    return std::filesystem::symlink_status(Native(path), error).type();
}

bool FitsMask(CUnicodeStringView name, CUnicodeStringView mask) {
    if (mask.empty()) {
        return name.empty();
    }
    if (mask.front() == u'*') {
        return FitsMask(name, mask.substr(1)) || (!name.empty() && FitsMask(name.substr(1), mask));
    }
    return !name.empty() && (mask.front() == u'?' || mask.front() == name.front()) &&
           FitsMask(name.substr(1), mask.substr(1));
}

/// Adds all that the folder holds, each folder before its content; names are whole paths.
void ListTree(const CUnicodeString& folder, CArray<CEntry>& entries) {
    for (const CEntry& entry : List(folder)) {
        const CUnicodeString path = MergePath(folder, entry.name);
        entries.push_back({path, entry.isFolder});
        if (entry.isFolder) {
            ListTree(path, entries);
        }
    }
}

/// All that the folder holds, or the sharing violation when somebody has one of the files open.
CArray<CEntry> ListFreeTree(const CUnicodeString& folder) {
    CArray<CEntry> entries;
    ListTree(folder, entries);
    for (const CEntry& entry : entries) {
        if (EntryType(entry.name) == std::filesystem::file_type::regular && !IsFree(entry.name)) {
            RaiseSharingViolation(entry.name);
        }
    }
    return entries;
}

/// Copies the entries, whose paths begin with the first folder, to the second.
void CopyTree(const CArray<CEntry>& entries, const CUnicodeString& from, const CUnicodeString& to) {
    for (const CEntry& entry : entries) {
        const CUnicodeString target = to + entry.name.substr(from.size());
        if (entry.isFolder) {
            SystemCalls::MakeFolder(target);
        } else {
            CFile source(entry.name, EOpen::Read);
            CFile copy(target, EOpen::CreateNew);
            CopyRest(source, copy);
            copy.Close();
        }
    }
}

}  // namespace

CUnicodeString ResolveLinks(CUnicodeStringView path) {
    std::error_code error;
    const std::filesystem::path resolved = std::filesystem::canonical(Native(path), error);
    return error ? CUnicodeString(path) : FromUtf8(resolved.native());
}

int CmpNames(CUnicodeStringView a, CUnicodeStringView b) {
    const int order = CanonicalizePath(a).compare(CanonicalizePath(b));
    std::error_code error;
    return order == 0 || std::filesystem::equivalent(Native(a), Native(b), error) ? 0 : order;
}

bool AccessFile(CUnicodeStringView path) {
    std::error_code error;
    const std::filesystem::file_status status = std::filesystem::status(Native(path), error);
    return std::filesystem::exists(status) && !std::filesystem::is_directory(status);
}

bool AccessDir(CUnicodeStringView path) {
    std::error_code error;
    return std::filesystem::is_directory(Native(path), error);
}

CFileStatus GetStatus(CUnicodeStringView path) {
    struct stat status {};
    if (stat(SystemCalls::NativePath(path).c_str(), &status) != 0) {
        SystemCalls::Raise(errno, path);
    }
    constexpr int64_t second = 1'000'000'000;
    return {status.st_size,
            {status.st_mtim.tv_sec * second + status.st_mtim.tv_nsec},
            S_ISDIR(status.st_mode),
            (status.st_mode & S_IWUSR) == 0};
}

bool IsFree(CUnicodeStringView path) {
    const int file = SystemCalls::Open(path, O_RDONLY | O_NONBLOCK);
    if (file < 0) {
        if (errno != ENOENT) {
            SystemCalls::Raise(errno, path);
        }
        return true;
    }
    struct flock lock {};
    lock.l_type = F_WRLCK;
    const bool isAnswered = fcntl(file, F_OFD_GETLK, &lock) == 0;
    close(file);
    return !isAnswered || lock.l_type == F_UNLCK;
}

void SetReadOnly(CUnicodeStringView path, bool isReadOnly) {
    struct stat status {};
    if (stat(SystemCalls::NativePath(path).c_str(), &status) != 0) {
        SystemCalls::Raise(errno, path);
    }
    const mode_t rights = status.st_mode & 07777;
    SystemCalls::ChangeMode(path, isReadOnly ? rights & ~0222u : rights | S_IWUSR);
}

CArray<CEntry> List(CUnicodeStringView folder, CUnicodeStringView mask) {
    CArray<CEntry> entries;
    std::error_code error;
    std::filesystem::directory_iterator entry(Native(folder), error);
    for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
        const CString native = entry->path().filename().native();
        CUnicodeString name = FromUtf8(native);
        // One with a "\" in its name, or with bytes that are no UTF-8, is left out: a path made of the name
        // would lead elsewhere.
        const bool canBeNamed = SystemCalls::NativePath(name) == native;
        if (canBeNamed && (mask == u"*.*" || FitsMask(name, mask))) {
            std::error_code unknown;
            entries.push_back({std::move(name), !entry->is_symlink(unknown) && entry->is_directory(unknown)});
        }
    }
    if (error) {
        SystemCalls::Raise(error.value(), folder);
    }
    std::ranges::sort(entries, {}, &CEntry::name);
    return entries;
}

void MakeDir(CUnicodeStringView path) {
    const CUnicodeString folder = CanonicalizePath(path);
    Verify(!folder.empty());
    if (AccessDir(folder)) {
        return;
    }
    MakeDir(GetDrivePath(folder));
    try {
        SystemCalls::MakeFolder(folder);
    } catch (const CFileException&) {
        if (!AccessDir(folder)) {  // somebody else may have made it meanwhile
            throw;
        }
    }
}

void Copy(CUnicodeStringView from, CUnicodeStringView to) {
    CFile source(from, EOpen::Read);
    CReplacedFile target(to);
    CopyRest(source, target.Content());
    target.Commit();
}

void Move(CUnicodeStringView from, CUnicodeStringView to) {
    if (CmpNames(from, to) == 0) {
        return;
    }
    CFile source;
    Hold(source, from);
    source.Flush();
    CFile replaced;
    if (AccessFile(to)) {
        Hold(replaced, to);
    }
    if (SystemCalls::Rename(from, to)) {
        return;
    }
    if (replaced.IsOpen()) {
        replaced.Close();
    }
    CReplacedFile target(to);
    CopyRest(source, target.Content());
    target.Commit();
    WarnAndContinue([&source] { source.Delete(); });
}

void MoveTree(CUnicodeStringView from, CUnicodeStringView to) {
    const CUnicodeString source = CanonicalizePath(from);
    const CUnicodeString target = CanonicalizePath(to);
    if (EntryType(target) != std::filesystem::file_type::not_found) {
        SystemCalls::Raise(EEXIST, target);
    }
    const CArray<CEntry> entries = ListFreeTree(source);
    if (SystemCalls::Rename(source, target)) {
        return;
    }
    const CUnicodeString copy = TempFile::NewDirInDir(GetDrivePath(target), GetNameExt(target) + u".");
    CRollback deleting([&copy] { TempFile::DeleteDir(copy); });
    CopyTree(entries, source, copy);
    TempFile::MakePermanentDir(copy, target);
    deleting.Commit();
    WarnAndContinue([&source] { DelTree(source); });
}

void Remove(CUnicodeStringView path) {
    switch (EntryType(path)) {
        case std::filesystem::file_type::regular:
        case std::filesystem::file_type::not_found:  // somebody may be making it right now, and hold it
        case std::filesystem::file_type::none: {
            CFile file;
            Hold(file, path);
            file.Delete();
            break;
        }
        default:
            SystemCalls::Unlink(path);
    }
}

void RemoveIgnoreErrors(CUnicodeStringView path) noexcept {
    Swallow<std::exception>([&] { Remove(path); });
}

void DelDir(CUnicodeStringView path) {
    SystemCalls::RemoveFolder(path);
}

void DelTree(CUnicodeStringView path) {
    const CUnicodeString folder = CanonicalizePath(path);
    Verify(!folder.empty() && folder != u"/");
    switch (EntryType(folder)) {
        case std::filesystem::file_type::not_found:
            return;
        case std::filesystem::file_type::symlink:
            SystemCalls::Unlink(folder);
            return;
        default:
            break;
    }
    CArray<CEntry> entries = ListFreeTree(folder);
    for (; !entries.empty(); entries.pop_back()) {
        if (entries.back().isFolder) {
            SystemCalls::RemoveFolder(entries.back().name);
        } else {
            Remove(entries.back().name);
        }
    }
    SystemCalls::RemoveFolder(folder);
}

}  // namespace VObj::FileSystem
