#pragma once

#include "Document/Pages/PageArrays.h"
#include "Export/ExporterCallback.h"

#include <Kavari/ExportEnums.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/ITrackedChanges.h>

namespace Kavari {

class CBatch;
class CSourceOutlines;

/// What an export asks for, whichever file it is at. The callbacks, the changes and the page before them may be null.
struct CExportRequest {
    TDocumentExportFormat format = TDocumentExportFormat::Pdf;
    /// The document's, or a changed copy.
    VObj::CPtr<IDocumentOptions> options;
    bool usesWorkers = false;
    /// The workers, for all files; null without them.
    VObj::CPtr<Export::IExportTaskExecutor> executor = {};
    IProcessingCallback* callback = nullptr;
    Export::IPaintedOverRegionsCallback* paintedOver = nullptr;
    ITrackedChangesSource* changes = nullptr;
    ITrackChangesIntroPage* introPage = nullptr;
    /// Whether a PDF file has the pages' pictures as they are, whatever the options say.
    bool isOfPictures = false;
    /// Shared by the files of an export.
    std::shared_ptr<CSourceOutlines> outlines = nullptr;
};

/// The options as a file of these pages may have them: what the document says of itself names nothing that was painted
/// over, or that the host covers; it may be null. Mostly the same, or else a copy.
VObj::CPtr<IDocumentOptions> WithoutErasedNames(IDocumentOptions& options, const CBatchPagesArray& pages,
                                                Export::IPaintedOverRegionsCallback* covers = nullptr);

/// Whether the pages go into a PDF file as pictures, without anybody asking for their texts.
bool IsImageOnlyPdf(TDocumentExportFormat format, const IExportOptions& options);

/// For a PDF file of the document that isn't written in one go: the parameters that the pages ask for, and an exporter
/// that has them.
VObj::CPtr<VObj::IObject> MakePdfParams(CBatch& document, IDocumentOptions& options, const CBatchPagesArray& pages,
                                        VObj::CUnicodeStringView path, IProcessingCallback* callback);
VObj::CPtr<Export::IPdfExporter> MakePdfExporter(CBatch& document, const CBatchPagesArray& pages,
                                                 VObj::CUnicodeStringView path, IProcessingCallback* callback);

/// Writes the pages into one file, by the exporter of its format. The pages must be held; they are in the order of the
/// file. What the exporter and the callback throw goes on to the caller, and there is no file then.
void ExportToFile(CBatch& document, const CBatchPagesArray& pages, VObj::CUnicodeStringView path,
                  const CExportRequest& request, CExporterCallbackImpl& callback);

}  // namespace Kavari
