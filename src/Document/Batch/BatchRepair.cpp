/// What happens when a document's header is missing, damaged or older than the data: it is replaced by its copy from
/// the last checkpoint, if that is any better, and completed from the data that lie in the document's folder.

#include "Document/Batch/BatchLock.h"
#include "Document/Batch/BatchParts.h"
#include "Document/Batch/BatchSynchronizer.h"
#include "Document/Storage/BatchPageFileDataStorage.h"

#include <VObj/Files/FileSystem.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

/// Whether the files are containers with data of pages, and not a user's that are only called so.
bool HoldsDataOfPages(const VObj::CUnicodeString& dataFolder) {
    CBatchPagesJointDataStorage containers(dataFolder, GetJointStorageDataTypes());
    const auto holdsPages = [&containers](const CPageItem& item) {
        bool isFound = false;
        VObj::Swallow<VObj::CException>(
            [&] { isFound = item.isJoint && !containers.FindPages(item.storedAs).empty(); });
        return isFound;
    };
    return std::ranges::any_of(PageItems, holdsPages);
}

}  // namespace

/// Whether a folder without a header may be a document's. Options may be anybody's.
bool CBatch::HasTracesOfDocument(VObj::CUnicodeStringView folder) {
    const auto isTrace = [folder](const FileSystem::CEntry& entry) {
        if (!entry.isFolder) {
            return entry.name == u"header.copy" || CBatchSourceImagesCollection::FindImageOfFile(entry.name);
        }
        const VObj::CUnicodeString path = FileSystem::MergePath(folder, entry.name);
        return entry.name == u"data" ? HoldsDataOfPages(path)
                                     : FindPageOfFolder(entry.name) && !ListPageEntries(path).empty();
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
    }
    RemoveStaleLocks();
    CBatchSynchronizer(*this).RestoreFromFolders();
    ForgetHeader();
    WriteHeader();
}

bool CBatch::LoadHeaderCopy() {
    const VObj::CUnicodeString path = CBatchHeaderFile::CopyPathIn(place.workingFolder);
    return FileSystem::AccessFile(path) && VObj::WarnAndContinue([&] {
               VObj::CFile copy(path, VObj::EOpen::Read, VObj::EBelongs::ToFolder);
               CopyRest(copy, parts->header->Content());
               ReadHeader();
           });
}

/// What the header does not name was left by killed processes, and goes; but when the header lacks changes, it may be
/// all that is left of a page. Where there are other sessions, it waits: they know what is theirs. Only pages of a
/// damaged list come back at once, or new ones would take their places.
void CBatch::SettleUnnamedData() {
    const bool isAlone = parts->folderLock.IsNotConcurrentlyAccessed();
    if (!parts->header || (!isAlone && !parts->header->LacksChanges())) {
        return;
    }
    if (isAlone) {  // pictures that killed sessions kept for undo
        VObj::WarnAndContinue([this] { FileSystem::DelTree(FileSystem::MergePath(place.workingFolder, u"temp")); });
    }
    CBatchSynchronizer synchronizer(*this);
    if (isAlone && parts->folderLock.HasFoundKilledSessions()) {  // or else there is nothing in all these folders
        synchronizer.RemoveLeftoversOfPages();
    }
    const CBatchSynchronizer::CUnnamedData unnamed = synchronizer.FindUnnamedData();
    if (!isAlone) {
        parts->header->LacksCommits() ? RestoreLostPages() : synchronizer.SkipIds(unnamed);
    } else if (parts->header->LacksChanges() || !unnamed.lostPages.empty()) {
        synchronizer.RestoreFromFolders();
    } else {
        synchronizer.Remove(unnamed);
    }
}

bool CBatch::HasLostChanges() const {
    return parts->header && parts->header->HasLostCommits();
}

/// For a session that finds the list damaged while others have the document open, and then for each that holds pages
/// that it has lost. Of new ones only the list may have told, so nobody else gets their ids.
void CBatch::RestoreLostPages() {
    const CBatchPagesArray returned = parts->pages->TakeReturnedPages();
    if (!parts->header->LacksCommits() && returned.empty()) {
        return;
    }
    if (parts->header->LacksCommits()) {
        CBatchSynchronizer synchronizer(*this);
        synchronizer.RestorePages(synchronizer.FindUnnamedData());
        constexpr int32_t mostLostIds = 1 << 16;  // a log with more pages would have been brought to rest
        parts->pages->ReserveIds(mostLostIds);
        RemoveStaleLocks();
        VObj::CArray<CPageId> all;
        std::ranges::transform(parts->pages->GetPages(), std::back_inserter(all), &CBatchPage::GetId);
        parts->locks.LeaveToOthers(all);
    }
    for (const auto& page : returned) {
        const CBatchPageSourceImageRef& sourceImage = page->GetAttributes().sourceImage;
        if (!sourceImage.IsEmpty() && !parts->sourceImages.RegisterFromPage(sourceImage)) {
            page->SetSourceImageRef({});
        }
    }
    // If the log were damaged once more, these pages would pass for deleted ones.
    VObj::CRollback forgetting([this] { ForgetHeader(); });
    WriteHeader();
    parts->header->BringToRest();
    forgetting.Commit();
}

}  // namespace Kavari
