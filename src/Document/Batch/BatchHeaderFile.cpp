#include "Document/Batch/BatchHeaderFile.h"

#include "Document/Batch/FolderRights.h"
#include "Document/Batch/WaitForOthers.h"
#include "Foundation/Messages.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::EOpen;

CBatchHeaderFile::CBatchHeaderFile(const CBatchPlace& documentPlace, std::function<void()> atCheckpoint)
    : place(documentPlace), onCheckpoint(std::move(atCheckpoint)), file(PathIn(place.workingFolder), [this] {
          onCheckpoint();
          KeepCopy();
      }) {}

VObj::CUnicodeString CBatchHeaderFile::PathIn(VObj::CUnicodeStringView folder) {
    return FileSystem::MergePath(folder, u"header.bin");
}

VObj::CUnicodeString CBatchHeaderFile::CopyPathIn(VObj::CUnicodeStringView folder) {
    return FileSystem::MergePath(folder, u"header.copy");
}

bool CBatchHeaderFile::TryTake() {
    try {
        file.Lock(EOpen::Update);
    } catch (const VObj::CFileException& exception) {
        if (exception.Cause() != VObj::EFileCause::SharingViolation) {
            throw;
        }
        return false;
    }
    CleanUp();
    return true;
}

bool CBatchHeaderFile::Take() {
    constexpr int32_t minute = 60'000;
    return WaitForOthers(place.settings, minute, MSG_KV_BATCH_BUSY_QUESTION, file.GetFileName(),
                         [this] { return TryTake(); });
}

void CBatchHeaderFile::TakeNew() {
    const bool isThere = FileSystem::AccessFile(file.GetFileName());
    file.Lock(EOpen::Create);
    if (!isThere) {
        TakeRightsOfFolder(file.GetFileName());
    }
}

void CBatchHeaderFile::GiveBack() {
    newCleanUps.clear();
    if (file.IsLocked()) {
        file.Unlock();
    }
}

void CBatchHeaderFile::Close() {
    file.Close();
    cleanUps.insert(cleanUps.end(), newCleanUps.begin(), newCleanUps.end());
    CleanUp();
}

void CBatchHeaderFile::SetKnown() {
    identity = file.Identity();
    revision = file.Revision();
}

void CBatchHeaderFile::Commit() {
    file.Commit();
    SetKnown();
    cleanUps.insert(cleanUps.end(), newCleanUps.begin(), newCleanUps.end());
    newCleanUps.clear();
    CleanUp();
}

void CBatchHeaderFile::CleanUpLater(std::function<void()> cleanUp) {
    (file.IsLocked() ? newCleanUps : cleanUps).push_back(std::move(cleanUp));
}

/// Runs what waits if the file is at rest.
void CBatchHeaderFile::CleanUp() {
    if (!cleanUps.empty() && file.IsAtRest()) {
        for (const auto& cleanUp : std::exchange(cleanUps, {})) {
            VObj::WarnAndContinue(cleanUp);
        }
    }
}

void CBatchHeaderFile::KeepCopy() {
    const VObj::CUnicodeString path = CopyPathIn(place.workingFolder);
    const bool isNew = !FileSystem::AccessFile(path);
    VObj::CReplacedFile copy(path);
    file.Seek(0);
    CopyRest(file, copy.Content());
    copy.Commit();
    if (isNew) {
        TakeRightsOfFolder(path);
    }
}

}  // namespace Kavari
