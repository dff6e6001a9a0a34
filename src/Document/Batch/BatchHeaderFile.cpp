#include "Document/Batch/BatchHeaderFile.h"

#include "Document/Batch/WaitForOthers.h"
#include "Foundation/Messages.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::EOpen;

namespace {

/// False when the disk is full. Whatever else is in the way is raised.
template <class Step>
bool FindsRoom(Step&& step) {
    try {
        std::forward<Step>(step)();
        return true;
    } catch (const VObj::CFileException& exception) {
        if (exception.Cause() != VObj::EFileCause::DiskFull) {
            throw;
        }
        return false;
    }
}

}  // namespace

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

VObj::CUnicodeString CBatchHeaderFile::DeletedPathIn(VObj::CUnicodeStringView folder) {
    return FileSystem::MergePath(folder, u"header.deleted");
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
    file.Lock(EOpen::Create);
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

bool CBatchHeaderFile::LacksChanges() const {
    return file.HasPartOfCommit() || HasLostCommits();
}

bool CBatchHeaderFile::HasLostCommits() const {
    return LacksCommits() || FileSystem::AccessFile(VObj::CLoggedFile::DamagedLogPath(file.GetFileName()));
}

void CBatchHeaderFile::SetKnown() {
    identity = file.Identity();
    revision = file.Revision();
}

void CBatchHeaderFile::Commit() {
    if (!FindsRoom([this] { file.Commit(); })) {
        FileSystem::RemoveIgnoreErrors(CopyPathIn(place.workingFolder));
        file.Commit();
        VObj::WarnAndContinue([this] { file.BringToRest(); });  // there is room for the next change, then
    }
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
    const auto keep = [&] {
        VObj::CReplacedFile copy(path, VObj::EBelongs::ToFolder);
        file.Seek(0);
        CopyRest(file, copy.Content());
        copy.Commit();
    };
    if (!FindsRoom(keep)) {
        FileSystem::RemoveIgnoreErrors(path);
        FindsRoom(keep);
    }
}

}  // namespace Kavari
