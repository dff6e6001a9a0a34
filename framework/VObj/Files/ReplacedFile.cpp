#include <VObj/Files/ReplacedFile.h>

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>

namespace VObj {

CReplacedFile::CReplacedFile(CUnicodeStringView filePath) : path(FileSystem::ResolveLinks(filePath)) {
    HoldOldFile();
    const CUnicodeString newPath = path + u".new";
    if (FileSystem::AccessFile(newPath)) {
        FileSystem::Remove(newPath);  // left by a killed process, unless somebody holds it
    }
    content.Open(newPath, EOpen::CreateNew);
    if (old.IsOpen()) {
        CRollback deleting([this] { content.Delete(); });
        content.CopyRightsOf(old);
        deleting.Commit();
    }
}

CReplacedFile::~CReplacedFile() {
    if (content.IsOpen()) {
        WarnAndContinue([this] { content.Delete(); });
    }
}

void CReplacedFile::HoldOldFile() {
    if (!old.IsOpen() && FileSystem::AccessFile(path)) {
        old.Open(path, EOpen::Update);
    }
}

void CReplacedFile::MakePrivate() {
    try {
        SystemCalls::ChangeMode(content.GetFileName(), 0600);
    } catch (const CFileException& exception) {
        if (exception.Cause() != EFileCause::AccessDenied) {
            throw;
        }
    }
}

void CReplacedFile::Commit() {
    Verify(content.IsOpen());
    content.Flush();
    HoldOldFile();  // somebody may have made it meanwhile
    SystemCalls::Rename(content.GetFileName(), path);
    content.Close();
    SystemCalls::SyncFolderOf(path);
}

}  // namespace VObj
