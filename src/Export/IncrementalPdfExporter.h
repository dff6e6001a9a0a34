#pragma once

#include "Document/DocumentSynthesis/TextStyleNameTool.h"

#include <Export/IExporter.h>
#include <Kavari/IIncrementalPdfExporter.h>

namespace Kavari {

class CBatch;
struct CExportFile;
class CFilesInWork;

/// See IIncrementalPdfExporter.h. The document outlives it.
class CIncrementalPdfExporter final : public IIncrementalPdfExporter {
public:
    explicit CIncrementalPdfExporter(CBatch& exportedDocument);
    /// An unfinished file is finished, unless it lacks pages that could not be added, or shows what was painted over
    /// since; failures are warnings.
    ~CIncrementalPdfExporter() override;

    void Start(VObj::CUnicodeStringView path) override;
    void AddPages(const CDocumentPagesArray& pages, IProcessingCallback* callback) override;
    void Finish() override;
    TIncrementalExportState GetState() const override { return state; }

private:
    struct CFile;

    CBatch& document;
    TIncrementalExportState state = TIncrementalExportState::Created;
    VObj::CUnicodeString targetPath;
    /// Null without pages.
    std::unique_ptr<CFile> file;
    bool lacksPages = false;
};

}  // namespace Kavari
