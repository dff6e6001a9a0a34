#include <VObj/Files/TempFile.h>

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/File.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>

#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <mutex>

namespace VObj::TempFile {

namespace {

struct CEntry {
    bool isFolder;
    /// A forked process knows its parent's entries but leaves them behind when it ends.
    pid_t owner;
};

struct CRegistry {
    std::mutex mutex;
    CMap<CUnicodeString, CEntry> entries;
};

/// Never destroyed: modules may use it while the process ends.
CRegistry& Registry() {
    static auto* const registry = new CRegistry;
    return *registry;
}

/// Runs when the framework leaves the process, after all modules that use it.
[[gnu::destructor]] void DeleteRest() {
    CRegistry& all = Registry();
    // Nobody gives the lock back if a thread held it when this process was forked.
    const std::unique_lock lock(all.mutex, std::try_to_lock);
    for (const auto& [path, entry] : all.entries) {
        if (lock.owns_lock() && entry.owner == getpid()) {
            std::error_code error;
            std::filesystem::remove_all(SystemCalls::NativePath(path), error);
        }
    }
}

bool IsRegistered(CUnicodeStringView path, bool isFolder) {
    const CUnicodeString key = FileSystem::CanonicalizePath(path);
    CRegistry& all = Registry();
    const std::lock_guard lock(all.mutex);
    const auto found = all.entries.find(key);
    return found != all.entries.end() && found->second.isFolder == isFolder;
}

void Forget(CUnicodeStringView path) {
    const CUnicodeString key = FileSystem::CanonicalizePath(path);
    CRegistry& all = Registry();
    const std::lock_guard lock(all.mutex);
    all.entries.erase(key);
}

/// Makes an entry with a name of its own and registers it.
template <class Make>
CUnicodeString MakeEntry(CUnicodeStringView folder, CUnicodeStringView prefix, CUnicodeStringView extension,
                         bool isFolder, Make&& make) {
    const CUnicodeString start = FileSystem::MergePath(FileSystem::CanonicalizePath(folder), prefix);
    for (;;) {
        const CUnicodeString unique = CGuid::Create().UnicodeStr().substr(1, 8);
        CUnicodeString path = start + FileSystem::ReplaceExt(unique, extension);
        try {
            make(path);
        } catch (const CFileException& exception) {
            if (exception.OsError() == OsError::FileExists) {
                continue;
            }
            throw;
        }
        CRegistry& all = Registry();
        const std::lock_guard lock(all.mutex);
        all.entries.insert_or_assign(path, CEntry{isFolder, getpid()});
        return path;
    }
}

/// Another user could have a folder of his lead elsewhere while it is deleted.
bool IsOwn(CUnicodeStringView path) {
    struct stat status {};
    return lstat(SystemCalls::NativePath(path).c_str(), &status) == 0 && status.st_uid == geteuid();
}

}  // namespace

CUnicodeString NewInDir(CUnicodeStringView folder, CUnicodeStringView prefix, CUnicodeStringView extension) {
    return MakeEntry(folder, prefix, extension, false,
                     [](const CUnicodeString& path) { CFile(path, EOpen::CreateNew).Close(); });
}

CUnicodeString NewDirInDir(CUnicodeStringView folder, CUnicodeStringView prefix) {
    return MakeEntry(folder, prefix, {}, true, [](const CUnicodeString& path) { SystemCalls::MakeFolder(path); });
}

void DeleteAbandonedDirs(CUnicodeStringView folder, CUnicodeStringView prefix, CUnicodeStringView heldFile) {
    constexpr int64_t minute = 60'000'000'000;  // what was made just now may not be held yet
    const int64_t latest = CTime::GetTickCount().nanoseconds - minute;
    Swallow<CFileException>([&] {  // a folder that can't be listed may well take files
        for (const FileSystem::CEntry& entry : FileSystem::List(folder, CUnicodeString(prefix) + u"*")) {
            const CUnicodeString path = FileSystem::MergePath(folder, entry.name);
            const CUnicodeString held = heldFile.empty() ? path : FileSystem::MergePath(path, heldFile);
            Swallow<CFileException>([&] {  // another process may delete it as well
                if (entry.isFolder && IsOwn(path) && FileSystem::GetStatus(held).lastChange.nanoseconds < latest &&
                    FileSystem::IsFree(held)) {
                    FileSystem::DelTree(path);
                }
            });
        }
    });
}

bool IsTempFile(CUnicodeStringView path) {
    return IsRegistered(path, false);
}

bool IsTempDir(CUnicodeStringView path) {
    return IsRegistered(path, true);
}

void Delete(CUnicodeStringView path) {
    Verify(IsTempFile(path));
    if (FileSystem::AccessFile(path)) {
        FileSystem::Remove(path);
    }
    Forget(path);
}

void DeleteDir(CUnicodeStringView path) {
    Verify(IsTempDir(path));
    FileSystem::DelTree(path);
    Forget(path);
}

void MakePermanent(CUnicodeStringView path, CUnicodeStringView target, EBelongs belongs) {
    FileSystem::Move(path, target, belongs);
    Forget(path);
}

void MakePermanentDir(CUnicodeStringView path, CUnicodeStringView target) {
    if (FileSystem::CmpNames(path, target) != 0) {
        FileSystem::MoveTree(path, target);
    }
    Forget(path);
}

}  // namespace VObj::TempFile
