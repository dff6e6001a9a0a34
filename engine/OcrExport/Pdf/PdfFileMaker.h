#pragma once

#include "OcrExport/Pdf/PdfPageTask.h"
#include "OcrExport/Pdf/PdfWriter.h"

#include <PdfService/IPdfFinishing.h>
#include <TextLayout/IDocumentSupplier.h>

#include <VObj/Files/ReplacedFile.h>

namespace OcrExport {

PdfService::CPdfFinish MakeFinish(const CPdfRules& rules);

/// A PDF file from its first page until it takes its place. Whatever throws, `Finish` excepted, leaves it as it was
/// before the call; without `Finish` nothing has changed on the disk.
class CPdfFileMaker {
public:
    /// What the parameters ask for and can't be had is refused before there is a file. The executor may be null. A file
    /// that comes in parts tells the progress of each.
    CPdfFileMaker(VObj::CUnicodeStringView path, const Export::CPdfParams& params,
                  VObj::CPtr<Export::IExportTaskExecutor> taskExecutor, bool comesInParts = false);

    void AddPages(TextLayout::IDocumentSupplier& document, const Export::CExportSources& sources);
    void AddImagePages(Export::IPageDataSupplier& supplier, const Export::CExportSources& sources);
    void AddPreparedPages(Export::IProcessedExportTaskSupplier& supplier, const Export::CExportSources& sources);
    /// Takes over what the file says of itself, and the host's bookmarks.
    void Describe(const Export::CPdfParams& params);
    /// The callback may be null.
    void Finish(Export::IExporterCallback* callback);

private:
    class CBatch;
    class CPapers;

    CPdfRules rules;
    const VObj::CPtr<Export::IExportTaskExecutor> executor;
    const bool isInParts;
    VObj::CReplacedFile target;
    /// What is written anew at the end lies in a file without a name meanwhile.
    VObj::CFile unfinished;
    std::unique_ptr<CPdfWriter> writer;

    bool IsWrittenAnew() const { return rules.isLinearized || rules.isProtected; }
    template <class Add>
    void TryToAdd(const Export::CExportSources& sources, const Add& add);
    void AddSourceFiles(const Export::CExportSources& sources);
    void AddAttachments();
    CPdfPlacement Place(const CPdfPage& page, const CPapers& papers, Export::IExporterCallback& callback) const;
};

}  // namespace OcrExport
