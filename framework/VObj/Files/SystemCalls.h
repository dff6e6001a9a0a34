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

/// Answers -1 and sets errno when the file cannot be opened; never truncates.
VOBJ_API int Open(CUnicodeStringView path, int flags);
VOBJ_API std::size_t ReadAt(int file, void* buffer, std::size_t count, int64_t position, CUnicodeStringView path);
VOBJ_API void WriteAt(int file, const void* bytes, std::size_t count, int64_t position, CUnicodeStringView path);
VOBJ_API void Truncate(int file, int64_t length, CUnicodeStringView path);
VOBJ_API int64_t Length(int file, CUnicodeStringView path);
/// Returns when the file's data has reached the disk.
VOBJ_API void Sync(int file, CUnicodeStringView path);
/// The same for the folder's entries, which renaming, creating and deleting change.
VOBJ_API void SyncFolderOf(CUnicodeStringView path);
VOBJ_API void Rename(CUnicodeStringView from, CUnicodeStringView to);
VOBJ_API void Unlink(CUnicodeStringView path);

}  // namespace VObj::SystemCalls
