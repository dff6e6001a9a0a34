#include "Document/Batch/BatchHeaderFile.h"

#include "Document/Batch/FolderRights.h"
#include "Foundation/Messages.h"
#include "Tools/EngineTools.h"
#include "Tools/KavariOptions.h"

#include <VObj/Errors/MessageHandler.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::EOpen;

bool IsRetryWanted(const CDocumentSettings& settings, VObj::CUnicodeStringView question) {
    if (settings.flags.Has(TDocumentSettingsFlag::NoUserInteraction)) {
        return settings.flags.Has(TDocumentSettingsFlag::RetryWhenBusy);
    }
    return VObj::ShowMessage(question, VObj::EButtons::RetryCancel) == VObj::EAnswer::Retry;
}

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
    // Others have the file for less than a millisecond, again and again. Longer pauses would let them pass by.
    constexpr int32_t longestPause = 16;
    do {
        CEngineSharedFileCallback callback;
        VeskTools::CWaitTimeSource waiting(minute, 1, longestPause, &callback);
        while (!waiting.IsTimedOut()) {
            if (TryTake()) {
                return true;
            }
            if (!waiting.Wait()) {
                return false;
            }
        }
    } while (IsRetryWanted(place.settings, MSG_KV_BATCH_BUSY_QUESTION.SubstParam(
                                               file.GetFileName(), GetKavariOptions()->GetProgramName())));
    return false;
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

bool CBatchHeaderFile::IsReplaced() {
    const int64_t previous = std::exchange(lastIdentity, file.Identity());
    return previous != lastIdentity;
}

void CBatchHeaderFile::Commit() {
    file.Commit();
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
