#pragma once

#include <VObj/Files/File.h>

/// Files and folders by their paths. Paths take both "/" and "\" and are given out with "/", folders
/// without one at the end. Failures are `CFileException`s with the path.
///
/// Whatever deletes, moves or replaces files leaves alone what somebody has open with `CFile`: it
/// raises the sharing violation before it changes anything.
namespace VObj::FileSystem {

/// Parts of a path, which together make it up: "/a/b.c.txt" has the folder "/a/", the name "b.c" and
/// the extension ".txt".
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
/// Where a link to a file leads; any other path stands for itself.
VOBJ_API CUnicodeString ResolveLinks(CUnicodeStringView path);
/// 0 when both paths name the same file or folder, also through links; otherwise their order.
VOBJ_API int CmpNames(CUnicodeStringView a, CUnicodeStringView b);
/// Whether the text can be one entry of a folder: no separators, control characters, "." or "..".
VOBJ_API bool IsPlainName(CUnicodeStringView name);
/// Whether the path begins with a network host, as in "//host/share".
VOBJ_API bool IsUNCRootPath(CUnicodeStringView path);

/// Whether there is a file, or a folder, at the path or where a link there leads.
VOBJ_API bool AccessFile(CUnicodeStringView path);
VOBJ_API bool AccessDir(CUnicodeStringView path);
/// What lies at the path itself. A pipe or a device is special.
enum class EEntryType { None, File, Folder, Link, Special };
VOBJ_API EEntryType GetEntryType(CUnicodeStringView path);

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

/// Makes the folder and those above it, which are the user's in any case; an existing one is fine.
VOBJ_API void MakeDir(CUnicodeStringView path, EBelongs belongs = EBelongs::ToUser);
/// Gives a file or folder the access rights of the folder that it lies in. A link is refused.
VOBJ_API void TakeRightsOfFolder(CUnicodeStringView path);
/// What a new file or folder beside the path is called until it has its rights and its content: "{GUID}.new".
VOBJ_API CUnicodeString NewUnnamedPath(CUnicodeStringView path);
/// Whether the path lies in a folder that is still called so. Nobody else looks there, so what is made in it needs no
/// such name itself.
VOBJ_API bool IsInUnnamedFolder(CUnicodeStringView path);
/// Deletes what killed processes left under such names; what somebody holds stays.
VOBJ_API void RemoveLeftovers(CUnicodeStringView folder) noexcept;
/// Replaces the target as a whole; a failure leaves it as it was.
VOBJ_API void Copy(CUnicodeStringView from, CUnicodeStringView to, EBelongs belongs = EBelongs::ToUser);
/// Replaces the target. Between file systems it is a copy: a source that cannot be deleted then stays,
/// with a warning.
VOBJ_API void Move(CUnicodeStringView from, CUnicodeStringView to, EBelongs belongs = EBelongs::ToUser);
/// The same for a folder with all it holds, whole or not at all. The target must not exist.
VOBJ_API void MoveTree(CUnicodeStringView from, CUnicodeStringView to);
/// Deletes a file, or a link alone.
VOBJ_API void Remove(CUnicodeStringView path);
VOBJ_API void RemoveIgnoreErrors(CUnicodeStringView path) noexcept;
/// Deletes an empty folder.
VOBJ_API void DelDir(CUnicodeStringView path);
/// Deletes a folder with all it holds; links are deleted, not followed. A missing folder is fine,
/// an empty path and the root are internal errors.
VOBJ_API void DelTree(CUnicodeStringView path);

/// The host program, and the folder beside it that holds the engine's modules and resources.
VOBJ_API CUnicodeString GetEXEFileName();
VOBJ_API CUnicodeString GetBinariesDir();
VOBJ_API CUnicodeString GetResourcesDir();
/// The file of the module that holds the address.
VOBJ_API CUnicodeString GetModuleFileName(const void* address);
/// The user's folders for what the engine keeps and for what it can make again; they may not exist yet.
enum class EApplicationData { Kept = 1, Cached = 2 };
VOBJ_API CUnicodeString GetApplicationDataPath(EApplicationData kind);

/// A folder in memory that other processes see too, private to the user and gone with this process.
VOBJ_API CUnicodeString GetVirtualRootDir();
/// Whether the path lies in such a folder, of this process or another.
VOBJ_API bool IsVirtualObject(CUnicodeStringView path);

}  // namespace VObj::FileSystem

namespace VObj {

/// The folder of the given name beside a module; the other folder when that one does not exist.
VOBJ_API CUnicodeString GetSharedFilesFolder(CUnicodeStringView moduleFolder, CUnicodeStringView name,
                                             CUnicodeStringView otherFolder = {});

}  // namespace VObj
