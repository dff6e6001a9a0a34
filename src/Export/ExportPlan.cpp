#include "Export/ExportPlan.h"

#include "Document/Batch/BatchLock.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pages/BatchPages.h"
#include "Foundation/ForeignCalls.h"
#include "Foundation/Messages.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>

#include <cerrno>
#include <numeric>
#include <unordered_map>
#include <unordered_set>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

/// In small letters, so that names differ on every file system.
VObj::CUnicodeString Folded(VObj::CUnicodeStringView path) {
    VObj::CUnicodeString folded(path);
    for (char16_t& letter : folded) {
        const auto isIn = [&](char16_t first, char16_t last) { return letter >= first && letter <= last; };
        if (isIn(u'A', u'Z') || (isIn(u'\u00C0', u'\u00DE') && letter != u'\u00D7') || isIn(u'\u0391', u'\u03A9') ||
            isIn(u'\u0410', u'\u042F')) {
            letter += 0x20;
        }
    }
    return folded;
}

/// A file is what its links lead to, and lies in the folder that those of its folder lead to.
class CPathResolver {
public:
    VObj::CUnicodeString Resolve(VObj::CUnicodeStringView path) {
        const VObj::CUnicodeString whole = FileSystem::CanonicalizePath(path);
        if (FileSystem::GetEntryType(whole) != FileSystem::EEntryType::None) {
            return FileSystem::ResolveLinks(whole);
        }
        const VObj::CUnicodeString folder = FileSystem::GetDrivePath(whole);
        const auto [known, isNew] = folders.try_emplace(folder);
        if (isNew) {
            known->second = FileSystem::ResolveLinks(folder);
        }
        return FileSystem::MergePath(known->second, FileSystem::GetNameExt(whole));
    }

private:
    VObj::CMap<VObj::CUnicodeString, VObj::CUnicodeString> folders;
};

/// Where the file is that the page's image is still taken from; empty when the document has a copy.
VObj::CUnicodeString GetReferredSource(const CBatch& document, const CBatchPage& page) {
    const VObj::CGuid& id = page.GetAttributes().sourceImage.id;
    const auto& sources = document.GetSourceImages();
    return sources.Has(id) && sources.IsReference(id) ? sources.GetFilePath(id) : VObj::CUnicodeString();
}

/// Names that are taken, in whatever case.
class CTakenNames {
public:
    explicit CTakenNames(CPathResolver& usedResolver) : resolver(usedResolver) {}

    void AddSources(const CBatch& document, const CBatchPagesArray& pages) {
        std::unordered_set<VObj::CUnicodeString> known;
        for (const auto& page : pages) {
            for (VObj::CUnicodeString source :
                 {page->GetCreateEvent()->GetSourceFilePath(), GetReferredSource(document, *page)}) {
                if (!source.empty() && known.insert(source).second && FileSystem::AccessFile(source)) {
                    TakeAsItIs(resolver.Resolve(source));
                }
            }
        }
    }
    /// The path, or the next one like it that is free: "/folder/name - 2.pdf".
    VObj::CUnicodeString Take(const VObj::CUnicodeString& path) {
        const auto [same, isFree] = taken.try_emplace(Folded(path), 1);
        if (isFree) {
            return path;
        }
        int32_t& number = same->second;  // stays where it is while others come
        VObj::CUnicodeString free;
        do {
            free = FileSystem::GetDrivePath(path) + FileSystem::GetName(path) + u" - " + VObj::UnicodeStr(++number) +
                   FileSystem::GetExt(path);
        } while (!taken.try_emplace(Folded(free), 1).second);
        return free;
    }
    void TakeAsItIs(const VObj::CUnicodeString& path) { taken.try_emplace(Folded(path), 1); }

private:
    CPathResolver& resolver;
    /// Each with the last number that was given to another one like it.
    std::unordered_map<VObj::CUnicodeString, int32_t> taken;
};

[[noreturn]] void RaiseFor(int error, const VObj::CUnicodeString& path) {
    throw VObj::CFileException::FromErrno(error, path);
}

/// Whoever replaces a file by moving another one there would not notice any of this.
void CheckTarget(const VObj::CUnicodeString& path) {
    switch (FileSystem::GetEntryType(path)) {
        case FileSystem::EEntryType::None:
            return;
        case FileSystem::EEntryType::Folder:
            RaiseFor(EISDIR, path);
        case FileSystem::EEntryType::File:
            if (FileSystem::GetStatus(path).isReadOnly) {
                RaiseFor(EACCES, path);
            }
            if (!FileSystem::IsFree(path)) {
                throw VObj::CFileException(VObj::EFileCause::SharingViolation, VObj::OsError::SharingViolation, path);
            }
            return;
        default:
            RaiseFor(EACCES, path);
    }
}

bool LiesIn(VObj::CUnicodeString folder, const VObj::CUnicodeString& outer) {
    while (FileSystem::CmpNames(folder, outer) != 0) {
        VObj::CUnicodeString next = FileSystem::CanonicalizePath(FileSystem::MergePath(folder, u".."));
        if (next == folder) {
            return false;
        }
        folder = std::move(next);
    }
    return true;
}

/// Its folder for temporary files is free to all.
void CheckIsOutsideOf(CBatch& document, const VObj::CUnicodeString& folder) {
    for (const VObj::CUnicodeString& own : {document.GetPath(), document.GetFolder()}) {
        if (LiesIn(folder, own) && !LiesIn(folder, document.GetTempFolder())) {
            VObj::GenerateCheck(ERR_KV_EXPORT_INTO_DOCUMENT, own);
        }
    }
}

/// Pages of the document may be made from the files that are to be replaced.
void KeepSources(CBatch& document, const VObj::CArray<CExportFile>& files) {
    std::unordered_set<VObj::CUnicodeString> replaced;
    for (const CExportFile& file : files) {
        if (FileSystem::AccessFile(file.path)) {
            replaced.insert(file.path);
        }
    }
    if (replaced.empty()) {
        return;
    }
    CPathResolver resolver;
    CBatchLock lock(document);
    for (const VObj::CGuid& id : document.Pages().GetUsedSourceImages()) {
        const auto& sources = document.GetSourceImages();
        if (sources.Has(id) && sources.IsReference(id) &&
            replaced.contains(resolver.Resolve(sources.GetFilePath(id)))) {
            document.ChangeSourceImages().MakeCopy(id);
        }
    }
    lock.Unlock();
}

void CopyRights(const VObj::CUnicodeString& from, const VObj::CUnicodeString& to) {
    if (FileSystem::AccessFile(from)) {
        const VObj::CFile old(from, VObj::EOpen::Read);
        VObj::CFile(to, VObj::EOpen::Update).CopyRightsOf(old);
    }
}

/// A folder that is there already may hold files of the user's: they stay, unless the new one has others in their
/// place.
void MoveFolder(const VObj::CUnicodeString& from, const VObj::CUnicodeString& to) {
    if (!FileSystem::AccessDir(to)) {
        FileSystem::MoveTree(from, to);
        return;
    }
    for (const FileSystem::CEntry& entry : FileSystem::List(from)) {
        const VObj::CUnicodeString made = FileSystem::MergePath(from, entry.name);
        const VObj::CUnicodeString target = FileSystem::MergePath(to, entry.name);
        if (entry.isFolder) {
            MoveFolder(made, target);
        } else {
            FileSystem::Move(made, target);
        }
    }
}

}  // namespace

std::size_t CExportPlan::GetPageCount() const {
    return std::accumulate(files.begin(), files.end(), std::size_t{0},
                           [](std::size_t sum, const CExportFile& file) { return sum + file.pages.size(); });
}

CBatchPagesArray SortPagesForExport(CBatch& document, const CDocumentPagesArray& pages) {
    CBatchPagesArray sorted = MakeBatchPagesArray(pages);
    RemoveDuplicatePages(sorted);
    CBatchLock lock(document);
    if (HasDeletedPages(sorted)) {
        VObj::GenerateCheck(ERR_KV_SOME_PAGES_ARE_DELETED);
    }
    lock.Unlock();
    VObj::Verify(std::ranges::all_of(sorted, [&](const auto& page) { return &page->GetDocument() == &document; }));
    SortPagesByNumber(sorted);
    return sorted;
}

CExportPlan PlanExport(const CBatch& document, IExportPagesSplit& split, const CBatchPagesArray& pages,
                       VObj::CUnicodeStringView path) {
    CPagesSplit divided = CallForeign([&] { return split.Split(MakeDocumentPagesArray(pages), path); });
    CExportPlan plan{{}, std::move(divided.warnings)};
    CPathResolver resolver;
    CTakenNames names(resolver);
    std::erase_if(divided.files, [](const CSplitFile& file) { return file.pages.empty(); });
    const auto isChosen = [&](const CSplitFile& file) { return file.path == path; };
    bool isChosenPathTaken = false;
    if (!std::ranges::all_of(divided.files, isChosen)) {
        names.AddSources(document, pages);
    }
    for (const CSplitFile& file : divided.files) {
        VObj::Verify(!file.path.empty());
        VObj::CUnicodeString target = resolver.Resolve(file.path);
        if (isChosen(file) && !std::exchange(isChosenPathTaken, true)) {
            names.TakeAsItIs(target);
        } else {
            target = names.Take(target);
        }
        plan.files.push_back({std::move(target), MakeBatchPagesArray(file.pages)});
    }
    if (plan.files.empty() && !pages.empty()) {
        CProcessingMessage warning;
        warning.text = ERR_KV_NO_VALID_PAGES_SELECTED.UnicodeStr();
        warning.kind = EMessageKind::Warning;
        plan.warnings.push_back(std::move(warning));
    }
    return plan;
}

VObj::CUnicodeString FindExportTarget(VObj::CUnicodeStringView path) {
    return CPathResolver().Resolve(path);
}

VObj::CUnicodeString GetSideFolder(VObj::CUnicodeStringView path) {
    VObj::CUnicodeString name = FileSystem::GetName(path);
    std::ranges::replace_if(
        name, [](char16_t c) { return c < u' ' || c == 0x7F; }, u' ');  // pages link to it
    return FileSystem::GetDrivePath(path) + name + u"_files";
}

static constexpr VObj::CUnicodeStringView WorkFolderPrefix = u"export.";
/// Lies in each folder that files are made in, and is open as long as somebody works there.
static constexpr VObj::CUnicodeStringView HoldName = u"export.lock";

CFilesInWork::CFilesInWork(CBatch& document, const VObj::CArray<CExportFile>& plannedFiles) : files(plannedFiles) {
    for (const CExportFile& file : files) {
        const auto [folder, isNew] = workFolders.try_emplace(FileSystem::GetDrivePath(file.path));
        if (isNew) {
            if (!FileSystem::AccessDir(folder->first)) {
                RaiseFor(ENOTDIR, file.path);
            }
            CheckIsOutsideOf(document, folder->first);
        }
        CheckTarget(file.path);
    }
    KeepSources(document, files);
    VObj::CRollback deleting([this] { DeleteFolders(); });
    for (auto& [folder, workFolder] : workFolders) {
        VObj::TempFile::DeleteAbandonedDirs(folder, WorkFolderPrefix, HoldName);
        workFolder = VObj::TempFile::NewDirInDir(folder, WorkFolderPrefix);
        holds.emplace_back(FileSystem::MergePath(workFolder, HoldName), VObj::EOpen::CreateNew);
    }
    deleting.Commit();
}

CFilesInWork::~CFilesInWork() {
    DeleteFolders();
}

void CFilesInWork::DeleteFolders() noexcept {
    holds.clear();
    for (const auto& [folder, workFolder] : workFolders) {
        if (!workFolder.empty()) {
            VObj::WarnAndContinue([&path = workFolder] { VObj::TempFile::DeleteDir(path); });
        }
    }
}

VObj::CUnicodeString CFilesInWork::GetWorkPath(const CExportFile& file) const {
    return FileSystem::MergePath(workFolders.at(FileSystem::GetDrivePath(file.path)),
                                 FileSystem::GetNameExt(file.path));
}

void CFilesInWork::TakeOldContent(const CExportFile& file) const {
    if (FileSystem::AccessFile(file.path)) {
        FileSystem::Copy(file.path, GetWorkPath(file));
    }
}

void CFilesInWork::MoveIntoPlace() {
    for (const CExportFile* const file : std::exchange(readyFiles, {})) {
        const VObj::CUnicodeString made = GetWorkPath(*file);
        CopyRights(file->path, made);
        if (const VObj::CUnicodeString sideFolder = GetSideFolder(made); FileSystem::AccessDir(sideFolder)) {
            MoveFolder(sideFolder, GetSideFolder(file->path));
        }
        FileSystem::Move(made, file->path);
    }
}

}  // namespace Kavari
