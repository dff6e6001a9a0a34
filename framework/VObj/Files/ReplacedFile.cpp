#include <VObj/Files/ReplacedFile.h>

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/FlushTogether.h>
#include <VObj/Files/SystemCalls.h>

namespace VObj {

CReplacedFile::CReplacedFile(CUnicodeStringView filePath, EBelongs fileBelongs)
    : path(fileBelongs == EBelongs::ToUser ? FileSystem::ResolveLinks(filePath) : CUnicodeString(filePath)),
      belongs(fileBelongs) {
    HoldOldFile();
    content.OpenUnnamed(path, belongs);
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
    if (old.IsOpen()) {
        return;
    }
    try {
        old.Open(path, EOpen::Update, belongs);
    } catch (const CFileException& exception) {
        if (exception.Cause() != EFileCause::FileNotFound) {
            throw;
        }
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
    const bool isFlushedLater = !old.IsOpen() && CFlushTogether::TakesOver(path);
    if (!isFlushedLater) {
        content.Flush();
    }
    HoldOldFile();  // somebody may have made it meanwhile
    content.TakeName(path, true);
    content.Close();
    if (!isFlushedLater) {
        SystemCalls::SyncFolderOf(path);
    }
}

}  // namespace VObj
