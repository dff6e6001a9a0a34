#pragma once

#include "Export/FileExporter.h"

#include <Kavari/IDocumentExporter.h>

namespace Kavari {

struct CExportFile;
class CFilesInWork;

/// Neither a null callback nor an empty text is told anything.
void ReportWarning(IProcessingCallback* callback, VObj::CUnicodeString text);

/// One export of a document: synthesis of the pages that need it, then one file after the other. The pages are held
/// until the files are in their places.
class CDocumentExport {
public:
    /// Options texts are for the host's `IExportOptionsModificator`; without one they are an internal error.
    CDocumentExport(CBatch& exportedDocument, CExportRequest exportRequest, VObj::CUnicodeStringView optionsText);

    /// Pages as `SortPagesForExport` gives them.
    TExportResult Run(const CBatchPagesArray& pages, IExportPagesSplit& split, VObj::CUnicodeStringView path);

private:
    CBatch& document;
    CExportRequest request;

    /// Whatever there is no text of is exported as pictures, if the format has them.
    void CheckTexts(const CBatchPagesArray& pages);
    /// Answers how much of the progress it took.
    int32_t Synthesize(const CBatchPagesArray& pages) const;
    TExportResult WriteFiles(const VObj::CArray<CExportFile>& files, std::size_t pageCount, CFilesInWork& work,
                             IProcessingCallback* callback) const;
    /// What workers may begin with before its file's turn comes; a single file's exporter sees to that itself.
    CBatchPagesArray FindNextPages(const VObj::CArray<CExportFile>& files) const;
    /// Whether old content of the file stays in it.
    bool IsAppended() const;
    void Warn(VObj::CUnicodeString text) const { ReportWarning(request.callback, std::move(text)); }
};

/// The options of an export: the document's own or, where the host is to change them, a changed copy.
VObj::CPtr<IDocumentOptions> GetOptionsForExport(IDocumentOptions& options, VObj::CUnicodeStringView optionsText);

}  // namespace Kavari
