#pragma once

#include <Kavari/IDocumentPages.h>

namespace Kavari {

/// How pages are divided into files. Hosts know the numbers.
///
///     SingleFile          one file with all pages
///     FilePerPage         "name - 0001.pdf" and so on, by the numbers of the pages; "name.pdf" for a single one
///     FileOnBlankPage     "name - 1.pdf" and so on, a new one after each blank page; blank pages are in no file, nor
///                         are those that were never recognised, which is a warning
///     WithImageFileNames  a file for each one that pages come from, called after it; beside it when the path names no
///                         folder
///     Custom              as an object of the host's divides them
VOBJ_ENUM(TExportPagesSplitKind, 5, SingleFile, FilePerPage, FileOnBlankPage, WithImageFileNames, Custom);

struct CSplitFile {
    VObj::CUnicodeString path;
    /// In their order. A page may be in several files.
    CDocumentPagesArray pages;
};

struct CPagesSplit {
    VObj::CArray<CSplitFile> files;
    VObj::CArray<CProcessingMessage> warnings;
};

/// Divides the pages of an export into files: "Kavari.SingleFileSplit", "Kavari.FilePerPageSplit",
/// "Kavari.FileOnBlankPageSplit", "Kavari.WithImageFileNamesSplit", or an object of the host's.
class IExportPagesSplit : public virtual VObj::IObject {
public:
    /// The pages come in the order of their numbers, each once, with the path that the user has chosen. It touches no
    /// file. The exporter sees to it that no two files have one name, and leaves out files without pages.
    virtual CPagesSplit Split(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path) = 0;
};

}  // namespace Kavari
