#pragma once

#include "Export/ExportPlan.h"

#include <Kavari/IDocumentExporter.h>
#include <Kavari/IIncrementalPdfExporter.h>

/// From a document to the files that somebody asked for. This layer stands on documents, which know it by the name
/// "Kavari.DocumentExporter" only. One export goes this way:
///
///     PagesSplits.h                 divides the pages into files
///     ExportPlan.h                  gives each file its place, and moves all there when they are ready
///     DocumentExport.h              synthesises the pages, then makes one file after the other
///     FileExporter.h                hands the pages of a file to the exporter of its format
///     Params/                       what exporters are told, made from the document's options
///     Task/                         work on single pages in worker processes
///     TwoStage/                     PDF files from pages that were prepared before
///     InjectTextLayerProcessor.h    puts texts into PDF files that are there already
///     ImageGroupFileWriter.h        writes pages as images
///     RegionPainter.h               paints over what must not be seen
///
/// Selections on a page go their own way, through ClipboardExporter.h.
namespace Kavari {

/// See IDocumentExporter.h. It belongs to its document.
class CBatchExporter final : public IDocumentExporter {
public:
    VObj::CEnumSet<TImageExportResult> ExportPagesAsImages(const CDocumentPagesArray& pages,
                                                           TImageSaveFormat saveFormat, const CExportTarget& target,
                                                           IProcessingCallback* callback,
                                                           Export::IPaintedOverRegionsCallback* paintedOver) override;
    VObj::CArray<VObj::CUnicodeString> GetImageExportFileNames(const CDocumentPagesArray& pages,
                                                               const CExportTarget& target) override;
    void WritePreview(IDocumentPage& page, const VObj::CSize& size, TImageSaveFormat saveFormat,
                      VObj::CUnicodeStringView path) override;
    VObj::CArray<CExportFileName> GetExportFileNames(const CDocumentPagesArray& pages, TDocumentExportFormat format,
                                                     const CExportTarget& target) override;
    void SetDocument(IDocument& exportedDocument) override;

    TExportResult Export(const CDocumentPagesArray& pages, TDocumentExportFormat format,
                         VObj::CUnicodeStringView optionsText, const CExportTarget& target, bool usesWorkers,
                         IProcessingCallback* callback, Export::IPaintedOverRegionsCallback* paintedOver) override;
    TExportResult ExportWithTrackedChanges(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path,
                                           IProcessingCallback* callback, ITrackedChangesSource& changes,
                                           ITrackChangesIntroPage* introPage) override;
    bool IsImageOnlyPdfExport(TDocumentExportFormat format, VObj::CUnicodeStringView optionsText,
                              const IExportOptions* options) override;
    IIncrementalPdfExporter& GetIncrementalPdfExporter() override;
    void ExportPreprocessedPdf(VObj::CUnicodeStringView path, IPreprocessedPageSource& source,
                               IProcessingCallback* callback) override;

    TExportResult InjectTextLayer(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path,
                                  const CInjectTextLayerSettings& settings, IProcessingCallback* callback) override;
    TExportResult InjectTextLayerToFile(const CDocumentPagesArray& pages, const VObj::CArray<int32_t>& sourceIndexes,
                                        VObj::CUnicodeStringView sourcePath, VObj::CUnicodeStringView path,
                                        const CInjectTextLayerSettings& settings,
                                        IProcessingCallback* callback) override;

private:
    /// Null until it is set.
    CBatch* document = nullptr;
    /// Null until it is needed.
    VObj::CPtr<IIncrementalPdfExporter> incrementalExporter;

    /// An exporter is of use while its document is open.
    CBatch& GetDocument() const;
    CExportPlan Plan(const CDocumentPagesArray& pages, const CExportTarget& target) const;
};

}  // namespace Kavari
