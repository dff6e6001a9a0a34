#include "Document/Batch/BatchSynchronizer.h"

#include "Document/Batch/BatchLock.h"
#include "Document/Batch/FolderRights.h"
#include "Document/Page/BatchPageFileDataStorage.h"
#include "Document/Pages/BatchPages.h"
#include "Document/Pages/StoragesGroupRenamer.h"
#include "Tools/KavariOptions.h"

#include <VObj/Files/FileSystem.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::CUnicodeString;
using VObj::Verify;

namespace {

/// Damage is a warning; whatever else is in the way is raised.
template <class Read>
bool IsReadable(Read&& read) {
    try {
        read();
        return true;
    } catch (const VObj::CCheckException& exception) {
        if (!exception.Is(VObj::ERR_BAD_ARCHIVE)) {
            throw;
        }
        VObj::Warning(exception);
    } catch (const VObj::CFileException& exception) {
        if (exception.Cause() != VObj::EFileCause::EndOfFile) {
            throw;
        }
        VObj::Warning(exception);
    }
    return false;
}

/// Tells a page's folder from a user's "2019".
bool HoldsPageFiles(VObj::CUnicodeStringView folder) {
    if (!FileSystem::AccessDir(folder)) {
        return false;
    }
    return std::ranges::any_of(FileSystem::List(folder, u"*.dat"), [](const FileSystem::CEntry& entry) {
        return !entry.isFolder &&
               std::ranges::find(PageItems, FileSystem::GetName(entry.name), &CPageItem::stem) != PageItems.end();
    });
}

}  // namespace

bool CBatchSynchronizer::IsSynchronized() const {
    uint32_t place = 0;
    return std::ranges::all_of(document.Pages().GetPages(), [&place](const auto& page) {
        const CBatchPageAttributes& record = page->GetAttributes();
        const bool isInPlace = record.pageId.value == place && record.storedId.value == place;
        ++place;
        return isInPlace;
    });
}

void CBatchSynchronizer::SynchronizeStorages() {
    Verify(document.GetLockCount() == 0);
    CBatchLock lock(document);
    if (IsSynchronized()) {
        return;
    }
    CBatchPages& pages = document.Pages();
    if (pages.HasLockedPages()) {
        VObj::GenerateCheck(ERR_KV_SOME_PAGES_ARE_LOCKED, GetKavariOptions()->GetProgramName());
    }
    CStoragesGroupRenamer renamer(document);
    uint32_t place = 0;
    for (const auto& page : pages.GetPages()) {
        const CPageId newId{place++};
        if (page->GetId() != newId) {
            renamer.Add(page->GetId(), newId);
        }
    }
    renamer.Run();
    VObj::CRollback reverting([&] { renamer.Revert(); });
    pages.RemapPageIds(renamer.GetMoves());
    lock.Unlock();
    reverting.Commit();
}

void CBatchSynchronizer::RestoreFromFolders() {
    CBatchPages& pages = document.Pages();
    Verify(document.GetLockCount() > 0 && !document.IsReadingHeader() && pages.GetCount() == 0);
    const auto joint = VObj::Make<CBatchPagesJointDataStorage>(FileSystem::MergePath(document.GetFolder(), u"data"),
                                                               GetJointStorageDataTypes());
    std::set<CPageId> found = FindJointPages(*joint);
    for (const auto& [name, isFolder] : FileSystem::List(document.GetFolder())) {
        if (const auto id = isFolder ? FindPageOfFolder(name) : std::nullopt) {
            found.insert(*id);
        }
    }
    for (const CPageId id : found) {
        const CUnicodeString folder = FileSystem::MergePath(document.GetFolder(), GetPageFolderName(id));
        const CExistingPageStorage existing = OpenExistingPageStorage(folder, id, joint);
        if (existing.storage) {
            pages.RestorePage(id, existing.types);
        } else if (HoldsPageFiles(folder)) {
            VObj::WarnAndContinue([&] { VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, folder); });
            SetAside(folder);
        }
    }
}

/// Sets damaged containers aside, which would fail whoever wants to store something in them.
std::set<CPageId> CBatchSynchronizer::FindJointPages(CBatchPagesJointDataStorage& joint) const {
    std::set<CPageId> found;
    StorageInternalDataTypesOf(GetJointStorageDataTypes()).ForEach([&](TStorageInternalDataType type) {
        const auto find = [&] {
            const VObj::CArray<CPageId> pages = joint.FindPages(type);
            found.insert(pages.begin(), pages.end());
        };
        if (IsReadable(find)) {
            return;
        }
        for (const char16_t* const extension : {u".hdr", u".dat"}) {
            SetAside(FileSystem::MergePath(joint.GetFolder(), CUnicodeString(GetPageItem(type).stem) + extension));
        }
    });
    return found;
}

void CBatchSynchronizer::SetAside(VObj::CUnicodeStringView path) const {
    const CUnicodeString folder = FileSystem::MergePath(document.GetFolder(), u"restore");
    if (!FileSystem::AccessDir(folder)) {
        FileSystem::MakeDir(folder);
        TakeRightsOfFolder(folder);
    }
    const CUnicodeString name = FileSystem::MergePath(folder, FileSystem::GetNameExt(path));
    CUnicodeString target = name;
    for (int32_t i = 2; FileSystem::AccessFile(target) || FileSystem::AccessDir(target); ++i) {
        target = name + u"." + VObj::UnicodeStr(i);
    }
    FileSystem::AccessDir(path) ? FileSystem::MoveTree(path, target) : FileSystem::Move(path, target);
}

}  // namespace Kavari
