#pragma once

#include "Document/Pages/PageArrays.h"
#include "Document/Pdf/PdfDocumentHolder.h"

#include <Kavari/IDocumentExporter.h>

namespace Kavari {

class CBatch;

/// Puts recognised text into a PDF file. The pages are exported to a temporary PDF file that has their texts only, each
/// word where it lies on the scan; then the pages of that file are laid over those of the source. What the source shows
/// as text already is left out.
class CInjectTextLayerProcessor {
public:
    /// The callback may be null. All must outlive the processor.
    CInjectTextLayerProcessor(CBatch& exportedDocument, const CInjectTextLayerSettings& injectSettings,
                              IProcessingCallback* processingCallback)
        : document(exportedDocument), settings(injectSettings), callback(processingCallback) {}

    // See `IDocumentExporter`.

    TExportResult InjectTextLayer(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path);
    TExportResult InjectTextLayerToFile(const CDocumentPagesArray& pages, const VObj::CArray<int32_t>& sourceIndexes,
                                        VObj::CUnicodeStringView sourcePath, VObj::CUnicodeStringView path);

private:
    class CTarget;
    class CTextFile;
    struct CSource {
        VObj::CUnicodeString path;
        VObj::CUnicodeString password;
        /// For each exported page the one that its text gets onto.
        VObj::CArray<int32_t> pages;
        /// Whether the scans are known to show whole pages of it.
        bool isOfPages = true;
        /// Whether the scans were made from it.
        bool isOwn = false;
        CBatchPageErrorTranslator translator{{}, {}};
    };

    CBatch& document;
    const CInjectTextLayerSettings& settings;
    IProcessingCallback* const callback;

    void CheckSettings() const;
    /// Raises when the pages don't come from one PDF file.
    void CheckSources(const CBatchPagesArray& pages) const;
    TExportResult Run(const CBatchPagesArray& pages, const CSource& source, CTarget& target) const;
    /// The file's own pictures are as they were.
    void WarnOfErased(const CBatchPagesArray& pages) const;
    /// Raises when the file can't be opened, or lacks a page.
    VObj::CPtr<CPdfDocumentHolder> Open(const CSource& source) const;
    TExportResult ExportTexts(const CBatchPagesArray& pages, const CSource& source,
                              VObj::CUnicodeStringView path) const;
    void Inject(PdfService::IPdfDocument& pdf, const CBatchPagesArray& pages, const CSource& source,
                VObj::CUnicodeStringView texts, VObj::CUnicodeStringView path) const;
};

}  // namespace Kavari
