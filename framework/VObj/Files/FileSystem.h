#pragma once

#include <VObj/Base/Values.h>

/// Files and folders by their paths. Paths take both "/" and "\" and are given out with "/".
/// Failures are `CFileException`s with the path.
namespace VObj::FileSystem {

/// Parts of a path: "/a/b.c.txt" has the folder "/a/", the name "b.c" and the extension ".txt".
VOBJ_API CUnicodeString GetDrivePath(CUnicodeStringView path);
VOBJ_API CUnicodeString GetNameExt(CUnicodeStringView path);
VOBJ_API CUnicodeString GetName(CUnicodeStringView path);
VOBJ_API CUnicodeString GetExt(CUnicodeStringView path);
/// The path with another extension, given with or without its point.
VOBJ_API CUnicodeString ReplaceExt(CUnicodeStringView path, CUnicodeStringView extension);
/// The second path below the first; an absolute second path stands for itself.
VOBJ_API CUnicodeString MergePath(CUnicodeStringView folder, CUnicodeStringView path);
/// Absolute, without "." and "..", by text alone: links are not followed.
VOBJ_API CUnicodeString CanonicalizePath(CUnicodeStringView path);
/// 0 when both paths name the same file or folder, also through links; otherwise their order.
VOBJ_API int CmpNames(CUnicodeStringView a, CUnicodeStringView b);
/// Whether the text can be one entry of a folder: no separators, control characters, "." or "..".
VOBJ_API bool IsPlainName(CUnicodeStringView name);
/// Whether the path begins with a network host, as in "//host/share".
VOBJ_API bool IsUNCRootPath(CUnicodeStringView path);

VOBJ_API bool AccessFile(CUnicodeStringView path);
VOBJ_API bool AccessDir(CUnicodeStringView path);

struct CFileStatus {
    int64_t length = 0;
    CTime lastChange;
    bool isFolder = false;
    bool isReadOnly = false;
};
VOBJ_API CFileStatus GetStatus(CUnicodeStringView path);
/// Whether somebody has the file open with `CFile`. Takes no lock; a missing file is free.
VOBJ_API bool IsFree(CUnicodeStringView path);
VOBJ_API void SetReadOnly(CUnicodeStringView path, bool isReadOnly);

struct CEntry {
    CUnicodeString name;
    bool isFolder = false;
};
/// The entries whose names fit the mask, ordered by name. "*" stands for any characters, "?" for
/// one; "*.*" fits every name.
VOBJ_API CArray<CEntry> List(CUnicodeStringView folder, CUnicodeStringView mask = u"*");

/// Makes the folder and those above it; an existing one is fine.
VOBJ_API void MakeDir(CUnicodeStringView path);
/// Replaces the target as a whole; a failure leaves it as it was.
VOBJ_API void Copy(CUnicodeStringView from, CUnicodeStringView to);
/// Replaces the target; also between file systems.
VOBJ_API void Move(CUnicodeStringView from, CUnicodeStringView to);
/// The target folder must not exist.
VOBJ_API void MoveTree(CUnicodeStringView from, CUnicodeStringView to);
/// A file that somebody has open raises the sharing violation and stays.
VOBJ_API void Remove(CUnicodeStringView path);
VOBJ_API void RemoveIgnoreErrors(CUnicodeStringView path) noexcept;
/// Deletes an empty folder.
VOBJ_API void DelDir(CUnicodeStringView path);
/// Deletes a folder with all it holds; links are deleted, not followed. An empty path and the root
/// are internal errors. Stops at the first file that somebody has open.
VOBJ_API void DelTree(CUnicodeStringView path);

/// The folder of the host program, and those that belong to it.
VOBJ_API CUnicodeString GetEXEFileName();
VOBJ_API CUnicodeString GetBinariesDir();
VOBJ_API CUnicodeString GetResourcesDir();
/// The file of the module that holds the address.
VOBJ_API CUnicodeString GetModuleFileName(const void* address);
enum class EApplicationData { User, AllUsers };
VOBJ_API CUnicodeString GetApplicationDataPath(EApplicationData whose);

/// A folder in memory that other processes see too, private to the user and gone with this process.
VOBJ_API CUnicodeString GetVirtualRootDir();
VOBJ_API bool IsVirtualObject(CUnicodeStringView path);

}  // namespace VObj::FileSystem
