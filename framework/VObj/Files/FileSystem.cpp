#include <VObj/Files/FileSystem.h>

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/FlushTogether.h>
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

constexpr CUnicodeStringView UnnamedExt = u".new";

bool IsUnnamed(CUnicodeStringView path) {
    return GetExt(path) == UnnamedExt && CGuid::Parse(GetName(path));
}

/// Whether a process was killed before what it made got the rights of its folder. Nobody else can look at that, but it
/// was never in use and may go.
bool IsClosedLeftover(CUnicodeStringView path) {
    return IsUnnamed(path) && access(SystemCalls::NativePath(path).c_str(), R_OK) != 0 && errno == EACCES;
}

bool FitsMask(CUnicodeStringView name, CUnicodeStringView mask) {
    // Only the last "*" need take another character when the rest does not fit.
    std::size_t lastStar = mask.npos;
    std::size_t takenByStar = 0;
    std::size_t next = 0;
    for (std::size_t i = 0; i < name.size();) {
        if (next < mask.size() && mask[next] == u'*') {
            lastStar = next++;
            takenByStar = i;
        } else if (next < mask.size() && (mask[next] == u'?' || mask[next] == name[i])) {
            ++next;
            ++i;
        } else if (lastStar != mask.npos) {
            next = lastStar + 1;
            i = ++takenByStar;
        } else {
            return false;
        }
    }
    return mask.find_first_not_of(u'*', next) == mask.npos;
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
        if (GetEntryType(entry.name) == EEntryType::File && !IsFree(entry.name)) {
            RaiseSharingViolation(entry.name);
        }
    }
    return entries;
}

void MakeFolderWithRights(const CUnicodeString& folder) {
    const bool isNamedAtOnce = IsInUnnamedFolder(folder + u'/');
    const CUnicodeString unnamed = isNamedAtOnce ? folder : NewUnnamedPath(folder);
    SystemCalls::MakeFolder(unnamed);
    CRollback removing([&unnamed] { SystemCalls::RemoveFolder(unnamed); });
    TakeRightsOfFolder(unnamed);
    if (!isNamedAtOnce && !SystemCalls::RenameNew(unnamed, folder)) {
        SystemCalls::Raise(EACCES, folder);
    }
    removing.Commit();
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
    return error ? CUnicodeString(path) : SystemCalls::FromNativePath(resolved.native());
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

EEntryType GetEntryType(CUnicodeStringView path) {
    std::error_code error;
    switch (std::filesystem::symlink_status(Native(path), error).type()) {
        case std::filesystem::file_type::regular:
            return EEntryType::File;
        case std::filesystem::file_type::directory:
            return EEntryType::Folder;
        case std::filesystem::file_type::symlink:
            return EEntryType::Link;
        case std::filesystem::file_type::not_found:
            return EEntryType::None;
        case std::filesystem::file_type::none:
            SystemCalls::Raise(error.value(), path);
        default:
            return EEntryType::Special;
    }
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
        const int error = errno;
        if (error != ENOENT && !IsClosedLeftover(path)) {
            SystemCalls::Raise(error, path);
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
        CUnicodeString name = SystemCalls::FromNativePath(native);
        // One with a "\" in its name is left out: a path made of the name would lead elsewhere.
        const bool canBeNamed = SystemCalls::NativePath(name) == native;
        if (canBeNamed && (mask == u"*.*" || FitsMask(name, mask))) {
            std::error_code unknown;
            entries.push_back({std::move(name), !entry->is_symlink(unknown) && entry->is_directory(unknown)});
        }
    }
    if (error && !IsClosedLeftover(folder)) {
        SystemCalls::Raise(error.value(), folder);
    }
    std::ranges::sort(entries, {}, &CEntry::name);
    return entries;
}

void MakeDir(CUnicodeStringView path, EBelongs belongs) {
    const CUnicodeString folder = CanonicalizePath(path);
    Verify(!folder.empty());
    const bool isToFolder = belongs == EBelongs::ToFolder;
    const auto isThere = [&] { return isToFolder ? GetEntryType(folder) == EEntryType::Folder : AccessDir(folder); };
    const bool isProbablyNew = isToFolder && IsInUnnamedFolder(folder + u'/');
    if ((isProbablyNew && Swallow<CFileException>([&] { MakeFolderWithRights(folder); })) || isThere()) {
        return;
    }
    MakeDir(GetDrivePath(folder));
    try {
        isToFolder ? MakeFolderWithRights(folder) : SystemCalls::MakeFolder(folder);
    } catch (const CFileException&) {
        if (!isThere()) {  // somebody else may have made it meanwhile
            throw;
        }
    }
}

void TakeRightsOfFolder(CUnicodeStringView path) {
    if (SystemCalls::HasRightsOfFolder(path)) {
        return;
    }
    const int file = SystemCalls::Open(path, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
    if (file < 0) {
        SystemCalls::Raise(errno, path);
    }
    const CRollback closing([file] { close(file); });
    SystemCalls::TakeRightsOfFolder(file, path);
}

CUnicodeString NewUnnamedPath(CUnicodeStringView path) {
    return GetDrivePath(path) + CGuid::Create().UnicodeStr() + CUnicodeString(UnnamedExt);
}

bool IsInUnnamedFolder(CUnicodeStringView path) {
    const std::size_t end = path.rfind(CUnicodeString(UnnamedExt) + u'/');
    return end != path.npos && IsUnnamed(path.substr(0, end + UnnamedExt.size()));
}

void RemoveLeftovers(CUnicodeStringView folder) noexcept {
    WarnAndContinue([&] {
        for (const CEntry& entry : List(folder, CUnicodeString(u"{*}").append(UnnamedExt))) {
            if (IsUnnamed(entry.name)) {
                const CUnicodeString path = MergePath(folder, entry.name);
                Swallow<CFileException>([&] { entry.isFolder ? DelTree(path) : Remove(path); });
            }
        }
    });
}

void Copy(CUnicodeStringView from, CUnicodeStringView to, EBelongs belongs) {
    CFile source(from, EOpen::Read);
    CReplacedFile target(to, belongs);
    CopyRest(source, target.Content());
    target.Commit();
}

void Move(CUnicodeStringView from, CUnicodeStringView to, EBelongs belongs) {
    if (CmpNames(from, to) == 0) {
        return;
    }
    CFile source;
    Hold(source, from);
    CFile replaced;
    if (AccessFile(to)) {
        Hold(replaced, to);
    }
    if (replaced.IsOpen() || !CFlushTogether::TakesOver(to)) {
        source.Flush();
    }
    if (belongs == EBelongs::ToFolder) {
        source.TakeRightsOfFolder(to);
    }
    if (SystemCalls::Rename(from, to)) {
        return;
    }
    if (replaced.IsOpen()) {
        replaced.Close();
    }
    CReplacedFile target(to, belongs);
    CopyRest(source, target.Content());
    target.Commit();
    WarnAndContinue([&source] { source.Delete(); });
}

void MoveTree(CUnicodeStringView from, CUnicodeStringView to) {
    const CUnicodeString source = CanonicalizePath(from);
    const CUnicodeString target = CanonicalizePath(to);
    if (GetEntryType(target) != EEntryType::None) {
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
    const EEntryType type = GetEntryType(path);
    if (type == EEntryType::Link || type == EEntryType::Special || IsClosedLeftover(path)) {
        SystemCalls::Unlink(path);
        return;
    }
    CFile file;  // also of a missing one: somebody may be making it right now, and hold it
    Hold(file, path);
    file.Delete();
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
    const EEntryType type = GetEntryType(folder);
    if (type == EEntryType::None) {
        return;
    }
    if (type == EEntryType::Link) {
        SystemCalls::Unlink(folder);
        return;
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
