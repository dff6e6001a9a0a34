#pragma once

#include "Document/Pages/PageArrays.h"

#include <Kavari/IExportPagesSplit.h>

#include <VObj/Files/File.h>

#include <list>

/// Which files an export makes, and how they take their places.
namespace Kavari {

class CBatch;

struct CExportFile {
    /// Absolute, without links.
    VObj::CUnicodeString path;
    CBatchPagesArray pages;
};

struct CExportPlan {
    VObj::CArray<CExportFile> files;
    VObj::CArray<CProcessingMessage> warnings;

    /// Of all files; pages may be in several.
    std::size_t GetPageCount() const;
};

/// The pages to export: each once, in the order of their numbers. Deleted ones raise ERR_KV_SOME_PAGES_ARE_DELETED,
/// those of another document are an internal error.
CBatchPagesArray SortPagesForExport(CBatch& document, const CDocumentPagesArray& pages);

/// Has the pages divided into files, each with a name of its own whatever its case. A name that the split has made is
/// never that of a file which the pages come from; one that the user has chosen may be. Touches no file.
CExportPlan PlanExport(const CBatch& document, IExportPagesSplit& split, const CBatchPagesArray& pages,
                       VObj::CUnicodeStringView path);

/// Where a file is that the user has chosen: absolute, and where its links lead.
VObj::CUnicodeString FindExportTarget(VObj::CUnicodeStringView path);

/// The folder for what belongs to a file, pictures say: beside it, "name_files".
VObj::CUnicodeString GetSideFolder(VObj::CUnicodeStringView path);

/// The files of a plan while they are made. Each is written in a temporary folder beside its target, under its final
/// name, with its side folder beside it. What isn't moved into place goes with this object.
class CFilesInWork {
public:
    /// Raises when a target can't be replaced; then nothing was made yet. A file that pages of the document were made
    /// from is copied into the document first.
    CFilesInWork(CBatch& document, const VObj::CArray<CExportFile>& plannedFiles);
    CFilesInWork(const CFilesInWork&) = delete;
    CFilesInWork& operator=(const CFilesInWork&) = delete;
    ~CFilesInWork();

    /// Where the file is to be written.
    VObj::CUnicodeString GetWorkPath(const CExportFile& file) const;
    /// For whoever adds to the file that is there already.
    void TakeOldContent(const CExportFile& file) const;
    /// The file is whole. All others are given up.
    void SetReady(const CExportFile& file) { readyFiles.push_back(&file); }
    /// Moves the ready files into their places, with the rights of those that they replace. When one can't be moved,
    /// this raises; those before it stay in their places.
    void MoveIntoPlace();

private:
    const VObj::CArray<CExportFile>& files;
    VObj::CArray<const CExportFile*> readyFiles;
    /// By the folders of the targets.
    VObj::CMap<VObj::CUnicodeString, VObj::CUnicodeString> workFolders;
    std::list<VObj::CFile> holds;

    void DeleteFolders() noexcept;
};

}  // namespace Kavari
