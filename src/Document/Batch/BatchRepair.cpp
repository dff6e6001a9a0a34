/// What happens when a document's header is missing or damaged: it is replaced by its copy from the last checkpoint,
/// or, when that is no better, by one made from the data that lie in the document's folder.

#include "Document/Batch/BatchLock.h"
#include "Document/Batch/BatchParts.h"
#include "Document/Batch/BatchSynchronizer.h"

#include <VObj/Files/FileSystem.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

bool IsDamage(const VObj::CException& exception) {
    if (const auto* const file = dynamic_cast<const VObj::CFileException*>(&exception)) {
        return file->Cause() == VObj::EFileCause::EndOfFile;
    }
    const auto* const check = dynamic_cast<const VObj::CCheckException*>(&exception);
    return check != nullptr && (check->Is(VObj::ERR_BAD_ARCHIVE) || check->Is(ERR_KV_BAD_BATCH_HEADER));
}

/// Whether a folder without a header may be a document's.
bool CBatch::HasTracesOfDocument(VObj::CUnicodeStringView folder) {
    const auto isTrace = [](const FileSystem::CEntry& entry) {
        return entry.isFolder ? entry.name == u"data" || entry.name == u"docdata"
                              : entry.name == u"header.copy" || entry.name.ends_with(u".source") ||
                                    FileSystem::GetName(entry.name) == u"options";
    };
    return FileSystem::AccessDir(folder) && std::ranges::any_of(FileSystem::List(folder), isTrace);
}

void CBatch::RepairHeader() {
    parts->folderLock.CheckNotConcurrentlyAccessed();
    parts->header->TakeNew();
    ++lockCount;
    const VObj::CRollback unlocking([this] {
        --lockCount;
        parts->header->GiveBack();
    });
    if (!LoadHeaderCopy()) {
        parts->header->GiveBack();
        parts->header->TakeNew();
        parts->pages->DetachAllPages();
        headerState = EHeaderState::Clean;
        CBatchSynchronizer(*this).RestoreFromFolders();
    }
    ForgetHeader();
    WriteHeader();
}

bool CBatch::LoadHeaderCopy() {
    const VObj::CUnicodeString path = CBatchHeaderFile::CopyPathIn(place.workingFolder);
    return FileSystem::AccessFile(path) && VObj::WarnAndContinue([&] {
               VObj::CFile copy(path, VObj::EOpen::Read);
               CopyRest(copy, parts->header->Content());
               ReadHeader();
               // Pages that were made since have left data behind, which must not become those of new pages.
               parts->pages->SkipIds();
           });
}

}  // namespace Kavari
