#pragma once

#include <VObj/Base/Text.h>

#include <cstddef>

/// The system's file calls as the file classes use them: whole, retried after signals, raising
/// `CFileException` with the path. Every call that changes the disk goes through here, so that a
/// test can make any one of them fail.
namespace VObj::SystemCalls {

/// Asked before each change. Answers the errno to fail with, or 0. A write that is to fail has
/// written `count` bytes first, which the function may lower.
using FaultFunction = int (*)(std::size_t& count);
VOBJ_API void SetFaults(FaultFunction faults) noexcept;

/// A change that was made. A test that knows them all can tell what a lost power supply may leave.
struct CChange {
    enum class EKind { Create, Write, SetLength, Sync, SyncFolder, SyncAll, Rename, Unlink, MakeFolder };
    EKind kind;
    /// For what is renamed the old path.
    CUnicodeStringView path;
    const void* bytes = nullptr;
    std::size_t count = 0;
    /// Of the first byte written, or the new length.
    int64_t position = 0;
    CUnicodeStringView newPath = {};
};
using WitnessFunction = void (*)(const CChange& change);
VOBJ_API void SetWitness(WitnessFunction witness) noexcept;

/// Tell this machine from others, and the time since it was last started from all earlier ones; 0 when nobody can tell.
VOBJ_API uint64_t GetMachine() noexcept;
VOBJ_API uint64_t GetSystemStart() noexcept;
/// For tests on another machine, or one that starts anew; with 0 they are looked up again.
VOBJ_API void SetMachine(uint64_t machine) noexcept;
VOBJ_API void SetSystemStart(uint64_t start) noexcept;

/// The path as the system takes it, and back. Bytes of a name that are no UTF-8, as in names from old systems, stand in
/// the text as U+DC80 to U+DCFF, which are no characters.
VOBJ_API CString NativePath(CUnicodeStringView path);
VOBJ_API CUnicodeString FromNativePath(std::string_view path);
/// Raises the failure that errno describes; a missing folder is told from a missing file.
[[noreturn]] VOBJ_API void Raise(int errorNumber, CUnicodeStringView path);

/// Answers -1 and sets errno when the file cannot be opened; never truncates.
VOBJ_API int Open(CUnicodeStringView path, int flags);
VOBJ_API std::size_t ReadAt(int file, void* buffer, std::size_t count, int64_t position, CUnicodeStringView path);
VOBJ_API void WriteAt(int file, const void* bytes, std::size_t count, int64_t position, CUnicodeStringView path);
VOBJ_API void Truncate(int file, int64_t length, CUnicodeStringView path);
VOBJ_API int64_t Length(int file, CUnicodeStringView path);
/// Returns when the file's data has reached the disk.
VOBJ_API void Sync(int file, CUnicodeStringView path);
/// The same for a file that need not be open.
VOBJ_API void SyncFile(CUnicodeStringView path);
/// The same for the folder's entries, which renaming, creating and deleting change.
VOBJ_API void SyncFolderOf(CUnicodeStringView path);
/// The same for all that was changed on the file system where the path's folder lies, by anybody.
VOBJ_API void SyncFileSystemOf(CUnicodeStringView path);
/// A number that tells one from another.
VOBJ_API uint64_t FileSystemOf(CUnicodeStringView path);
/// False, and nothing changed, when the two lie on different file systems.
VOBJ_API bool Rename(CUnicodeStringView from, CUnicodeStringView to);
/// Renames within a folder; false, and nothing changed, when the new name is taken.
VOBJ_API bool RenameNew(CUnicodeStringView from, CUnicodeStringView to);
VOBJ_API void Unlink(CUnicodeStringView path);
VOBJ_API void MakeFolder(CUnicodeStringView path);
VOBJ_API void RemoveFolder(CUnicodeStringView path);
VOBJ_API void ChangeMode(CUnicodeStringView path, uint32_t mode);
/// Gives a file the access rights of another, and its owner where that is allowed.
VOBJ_API void CopyRights(int from, int to, CUnicodeStringView path);
/// Whether a file or folder, not a link, has the access rights that it would get from the folder that it lies in.
VOBJ_API bool HasRightsOfFolder(CUnicodeStringView path);
/// Gives an open file or folder the access rights of the folder that the path lies in.
VOBJ_API void TakeRightsOfFolder(int file, CUnicodeStringView path);

}  // namespace VObj::SystemCalls
