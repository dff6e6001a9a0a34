#include <VObj/Files/ReplacedFile.h>

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>

#include <cerrno>

namespace VObj {

namespace {

/// Takes a step with a file that may not be there, or be gone at any moment.
template <class Step>
void IfThere(CUnicodeStringView path, Step&& step) {
    try {
        if (FileSystem::AccessFile(path)) {
            step();
        }
    } catch (const CFileException& exception) {
        if (exception.Cause() != EFileCause::FileNotFound) {
            throw;
        }
    }
}

}  // namespace

CReplacedFile::CReplacedFile(CUnicodeStringView filePath) : path(FileSystem::ResolveLinks(filePath)) {
    HoldOldFile();
    const CUnicodeString newPath = path + u".new";
    IfThere(newPath, [&] { FileSystem::Remove(newPath); });  // left by a killed process, unless somebody holds it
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
    if (!old.IsOpen()) {
        IfThere(path, [this] { old.Open(path, EOpen::Update); });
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
    if (!SystemCalls::Rename(content.GetFileName(), path)) {
        SystemCalls::Raise(EXDEV, path);
    }
    content.Close();
    SystemCalls::SyncFolderOf(path);
}

}  // namespace VObj
