#include "Document/Storage/FolderCopy.h"

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/SystemCalls.h>

#include <cerrno>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

bool IsForeign(VObj::CUnicodeStringView path) {
    const FileSystem::EEntryType type = FileSystem::GetEntryType(path);
    const bool isForeign = type == FileSystem::EEntryType::Link || type == FileSystem::EEntryType::Special;
    if (isForeign) {
        VObj::Warning(VObj::CFileException::FromErrno(ELOOP, path));
    }
    return isForeign;
}

void CopyFolder(VObj::CUnicodeStringView from, VObj::CUnicodeStringView to) {
    FileSystem::MakeDir(to, VObj::EBelongs::ToFolder);
    for (const FileSystem::CEntry& entry : FileSystem::List(from)) {
        CopyEntry(from, entry, to);
    }
}

void CopyEntry(VObj::CUnicodeStringView from, const FileSystem::CEntry& entry, VObj::CUnicodeStringView to) {
    const VObj::CUnicodeString source = FileSystem::MergePath(from, entry.name);
    const VObj::CUnicodeString target = FileSystem::MergePath(to, entry.name);
    if (entry.isFolder) {
        CopyFolder(source, target);
    } else if (!IsForeign(source)) {
        FileSystem::Copy(source, target, VObj::EBelongs::ToFolder);
    }
}

}  // namespace Kavari
