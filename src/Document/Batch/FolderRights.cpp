#include "Document/Batch/FolderRights.h"

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>

#include <filesystem>

namespace Kavari {

void TakeRightsOfFolder(VObj::CUnicodeStringView newPath) {
    using std::filesystem::perms;
    const std::filesystem::path path = VObj::SystemCalls::NativePath(newPath);
    const perms everything = perms::all | perms::set_gid;
    const perms readAndWrite = static_cast<perms>(0666);
    const perms allowed = std::filesystem::is_directory(path) ? everything : readAndWrite;
    const perms rights = std::filesystem::status(path.parent_path()).permissions() & allowed;
    try {
        VObj::SystemCalls::ChangeMode(newPath, static_cast<uint32_t>(rights));
    } catch (const VObj::CFileException& exception) {
        // Some file systems know no rights.
        if (exception.Cause() != VObj::EFileCause::AccessDenied) {
            throw;
        }
    }
}

void CopyFolder(VObj::CUnicodeStringView from, VObj::CUnicodeStringView to) {
    namespace FileSystem = VObj::FileSystem;
    if (!FileSystem::AccessDir(to)) {
        FileSystem::MakeDir(to);
        TakeRightsOfFolder(to);
    }
    for (const auto& [name, isFolder] : FileSystem::List(from)) {
        const VObj::CUnicodeString source = FileSystem::MergePath(from, name);
        const VObj::CUnicodeString target = FileSystem::MergePath(to, name);
        if (isFolder) {
            CopyFolder(source, target);
        } else {
            FileSystem::Copy(source, target);
            TakeRightsOfFolder(target);
        }
    }
}

}  // namespace Kavari
