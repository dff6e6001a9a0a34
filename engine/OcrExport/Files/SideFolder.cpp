#include "OcrExport/Files/SideFolder.h"

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/FileSystem.h>

namespace OcrExport {

namespace FileSystem = VObj::FileSystem;

CSideFolder::CSideFolder(VObj::CUnicodeStringView filePath, VObj::CUnicodeStringView folderName)
    : folder(FileSystem::GetDrivePath(FileSystem::CanonicalizePath(filePath))),
      name(folderName.empty() ? FileSystem::GetName(filePath) + u"_files" : VObj::CUnicodeString(folderName)) {
    VObj::Verify(FileSystem::IsPlainName(name));
}

CSideFolder::~CSideFolder() {
    if (!unfinished.empty()) {
        VObj::WarnAndContinue([&] { VObj::TempFile::DeleteDir(unfinished); });
    }
}

void CSideFolder::Write(VObj::CUnicodeStringView fileName, std::string_view bytes) {
    if (unfinished.empty()) {
        unfinished = VObj::TempFile::NewDirInDir(folder);
    }
    VObj::CFile file(FileSystem::MergePath(unfinished, fileName), VObj::EOpen::CreateNew);
    file.Write(bytes.data(), bytes.size());
    file.Close();
}

void CSideFolder::Commit() {
    if (unfinished.empty()) {
        return;
    }
    const VObj::CUnicodeString target = FileSystem::MergePath(folder, name);
    if (FileSystem::GetEntryType(target) == FileSystem::EEntryType::None) {
        VObj::TempFile::MakePermanentDir(std::exchange(unfinished, {}), target);
        return;
    }
    for (const FileSystem::CEntry& entry : FileSystem::List(unfinished)) {
        FileSystem::Move(FileSystem::MergePath(unfinished, entry.name), FileSystem::MergePath(target, entry.name));
    }
}

}  // namespace OcrExport
