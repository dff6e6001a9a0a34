#pragma once

#include <VObj/Files/File.h>

/// Files and folders that go with the process unless they are made permanent.
namespace VObj::TempFile {

/// A new empty file in the folder, named prefix + unique part + "." + extension.
VOBJ_API CUnicodeString NewInDir(CUnicodeStringView folder, CUnicodeStringView prefix, CUnicodeStringView extension);
/// A new empty folder in the folder, its name beginning with the prefix.
VOBJ_API CUnicodeString NewDirInDir(CUnicodeStringView folder, CUnicodeStringView prefix = {});

/// Deletes the user's folders that killed processes have left there, with all that is in them. Whoever works in one
/// keeps the folder open, or the named file in it; folders without that file are none of these.
VOBJ_API void DeleteAbandonedDirs(CUnicodeStringView folder, CUnicodeStringView prefix,
                                  CUnicodeStringView heldFile = {});

VOBJ_API bool IsTempFile(CUnicodeStringView path);
VOBJ_API bool IsTempDir(CUnicodeStringView path);
/// Any other file or folder than a temporary one is an internal error.
VOBJ_API void Delete(CUnicodeStringView path);
VOBJ_API void DeleteDir(CUnicodeStringView path);
/// Moves it to its target, which may be its own path; it is no longer temporary then.
VOBJ_API void MakePermanent(CUnicodeStringView path, CUnicodeStringView target, EBelongs belongs = EBelongs::ToUser);
VOBJ_API void MakePermanentDir(CUnicodeStringView path, CUnicodeStringView target);

}  // namespace VObj::TempFile
