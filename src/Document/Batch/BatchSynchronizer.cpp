#include "Document/Batch/BatchSynchronizer.h"

#include "Document/Batch/BatchHeaderFile.h"
#include "Document/Batch/BatchLock.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Pages/BatchPages.h"
#include "Document/Pages/StoragesGroupRenamer.h"
#include "Document/Storage/BatchPageFileDataStorage.h"
#include "Foundation/Damage.h"
#include "Library/KavariOptions.h"

#include <VObj/Files/FileSystem.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::CUnicodeString;
using VObj::Verify;

namespace {

constinit const VObj::TError<1> LostPages{
    u"ERR_LOST_PAGES", u"The document \"%0\" lacked pages. What was found of them is back at its end."};

/// Moves a file or folder of a document to its folder "restore".
void MoveAside(const CUnicodeString& documentFolder, VObj::CUnicodeStringView path) {
    const CUnicodeString folder = FileSystem::MergePath(documentFolder, u"restore");
    FileSystem::MakeDir(folder, VObj::EBelongs::ToFolder);
    const CUnicodeString name = FileSystem::MergePath(folder, FileSystem::GetNameExt(path));
    CUnicodeString target = name;
    for (int32_t i = 2; FileSystem::AccessFile(target) || FileSystem::AccessDir(target); ++i) {
        target = name + u"." + VObj::UnicodeStr(i);
    }
    FileSystem::AccessDir(path) ? FileSystem::MoveTree(path, target) : FileSystem::Move(path, target);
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
    pages.RemapPageIds({});  // the stored ids of those that were in place
    lock.Unlock();
}

void CBatchSynchronizer::RestoreFromFolders() {
    Verify(document.GetLockCount() > 0 && !document.IsReadingHeader());
    SetDamagedContainersAside();
    AdoptItems();
    RestorePages(FindUnnamedData());
    SetScansAside();
    // Until the list is stored, a damaged log tells that there is something to restore.
    document.CleanUpLater([folder = document.GetFolder()] {
        const CUnicodeString damagedLog = VObj::CLoggedFile::DamagedLogPath(CBatchHeaderFile::PathIn(folder));
        if (FileSystem::AccessFile(damagedLog)) {
            MoveAside(folder, damagedLog);
        }
    });
}

void CBatchSynchronizer::RestorePages(const CUnnamedData& unnamed) {
    SkipIds(unnamed);
    if (!unnamed.lostPages.empty()) {
        VObj::WarnAndContinue([this] { VObj::GenerateCheck(LostPages, document.GetFolder()); });
    }
    for (const CPageId id : unnamed.lostPages) {
        RestorePage(id);
    }
}

/// They would fail whoever wants to store something in them.
void CBatchSynchronizer::SetDamagedContainersAside() {
    CBatchPagesJointDataStorage& joint = *document.Pages().GetJointStorage();
    StorageInternalDataTypesOf(GetJointStorageDataTypes()).ForEach([&](TStorageInternalDataType type) {
        if (!ReadUnlessDamaged([&] { joint.FindPages(type); })) {
            const CUnicodeString path = FileSystem::MergePath(joint.GetFolder(), GetPageItem(type).stem);
            SetAside(path + u".hdr");
            SetAside(path + u".dat");
        }
    });
}

/// Pages store their items before the header learns of them.
void CBatchSynchronizer::AdoptItems() {
    CBatchPages& pages = document.Pages();
    std::map<CPageId, CStorageInternalDataTypes> found;
    for (const auto& page : pages.GetPages()) {
        const CPageId id = page->GetId();
        found[id] = FindPageItems(FileSystem::MergePath(document.GetFolder(), GetPageFolderName(id)));
    }
    StorageInternalDataTypesOf(GetJointStorageDataTypes()).ForEach([&](TStorageInternalDataType type) {
        for (const CPageId id : pages.GetJointStorage()->FindPages(type)) {
            found[id].Add(type);
        }
    });
    for (const auto& page : pages.GetPages()) {
        pages.AdoptItems(*page, DocumentPageDataTypesOf(found[page->GetId()]));
    }
}

void CBatchSynchronizer::RestorePage(CPageId id) {
    const CUnicodeString folder = FileSystem::MergePath(document.GetFolder(), GetPageFolderName(id));
    const CExistingPageStorage existing = OpenExistingPageStorage(folder, id, document.Pages().GetJointStorage());
    // A damaged container may name a page that never was: what analysis and recognition find comes together.
    const bool isWhole = existing.types.Includes({TDocumentPageDataType::Layout, TDocumentPageDataType::TextStorage});
    if (isWhole || !(existing.types - LayoutDataTypes).IsEmpty()) {
        document.Pages().RestorePage(id, existing.types);
    } else if (!ListPageEntries(folder).empty()) {
        VObj::WarnAndContinue([&] { VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, folder); });
        SetAside(folder);
    }
}

void CBatchSynchronizer::SetScansAside() {
    document.ChangeSourceImages().RemoveUnreferenced(document.Pages().GetUsedSourceImages());
    for (const CUnicodeString& scan : FindUnnamedData().scans) {
        SetAside(scan);
    }
}

void CBatchSynchronizer::SetAside(VObj::CUnicodeStringView path) const {
    MoveAside(document.GetFolder(), path);
}

// Data without a name

CBatchSynchronizer::CUnnamedData CBatchSynchronizer::FindUnnamedData() const {
    CBatchPages& pages = document.Pages();
    CUnnamedData unnamed;
    const auto add = [&](CPageId id) {
        constexpr uint32_t mostPages = 1 << 30;  // a damaged container may name any number
        if (pages.GetPageNumberById(id) == 0 && id.value < mostPages) {
            (id < pages.GetFirstUnknownId() ? unnamed.deletedPages : unnamed.lostPages).insert(id);
        }
    };
    StorageInternalDataTypesOf(GetJointStorageDataTypes()).ForEach([&](TStorageInternalDataType type) {
        ReadUnlessDamaged([&] { std::ranges::for_each(pages.GetJointStorage()->FindPages(type), add); });
    });
    for (const auto& [name, isFolder] : FileSystem::List(document.GetFolder())) {
        const auto id = isFolder ? FindPageOfFolder(name) : std::nullopt;
        if (isFolder && (!id || pages.GetPageNumberById(*id) != 0)) {
            continue;
        }
        const CUnicodeString path = FileSystem::MergePath(document.GetFolder(), name);
        if (id) {
            if (!ListPageEntries(path).empty()) {
                const bool isUnfinished = *id >= pages.GetFirstUnknownId() && IsUnfinishedPage(path);
                isUnfinished ? void(unnamed.unfinishedPages.insert(*id)) : add(*id);
            } else if (!FileSystem::List(path, u"{*}.new").empty()) {
                unnamed.abandonedFolders.push_back(path);
            }
        } else if (const auto image = CBatchSourceImagesCollection::FindImageOfFile(name);
                   image && !document.GetSourceImages().Has(*image)) {
            unnamed.scans.push_back(path);
        }
    }
    return unnamed;
}

void CBatchSynchronizer::SkipIds(const CUnnamedData& unnamed) {
    for (const std::set<CPageId>* const ids : {&unnamed.lostPages, &unnamed.unfinishedPages}) {
        if (!ids->empty()) {
            document.Pages().SkipIds(*ids->rbegin());
        }
    }
}

void CBatchSynchronizer::Remove(const CUnnamedData& unnamed) {
    SkipIds(unnamed);
    for (const std::set<CPageId>* const ids : {&unnamed.deletedPages, &unnamed.unfinishedPages}) {
        for (const CPageId id : *ids) {
            document.CleanUpLater(
                [storage = document.Pages().CreatePageStorage(id, 0)] { storage->Remove(CPageDataTypes::All()); });
        }
    }
    for (const CUnicodeString& scan : unnamed.scans) {
        document.CleanUpLater([scan] {
            if (FileSystem::AccessFile(scan)) {  // it may have been on its way already
                FileSystem::Remove(scan);
            }
        });
    }
    for (const CUnicodeString& folder : unnamed.abandonedFolders) {
        FileSystem::RemoveLeftovers(folder);
        if (FileSystem::List(folder).empty()) {
            FileSystem::DelDir(folder);
        }
    }
    const CUnicodeString& folder = document.GetFolder();
    for (const CUnicodeString& path :
         {folder, document.Pages().GetJointStorage()->GetFolder(), CEntireDocumentData::GetFolder(folder)}) {
        if (FileSystem::AccessDir(path)) {
            FileSystem::RemoveLeftovers(path);
        }
    }
}

void CBatchSynchronizer::RemoveLeftoversOfPages() {
    for (const auto& page : document.Pages().GetPages()) {
        const CUnicodeString folder = FileSystem::MergePath(document.GetFolder(), GetPageFolderName(page->GetId()));
        if (FileSystem::AccessDir(folder)) {
            VObj::WarnAndContinue([&] { RemovePageLeftovers(folder); });
        }
    }
}

}  // namespace Kavari
