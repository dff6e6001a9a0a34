#include "Export/TwoStage/ExportPagePreprocessor.h"

#include "Document/Read/PageDataImpl.h"
#include "Document/Read/PageForParams.h"
#include "Export/ExporterCallback.h"
#include "Export/Params/ExportParamsCreator.h"
#include "Portable/PortableProcessingData.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

VObj::CPtr<Export::IPdfExporter> MakePdfExporter(const IDocumentOptions& options, IProcessingCallback* callback) {
    const auto debugOptions = VObj::CreateObject<IDocumentDebugOptions>(u"Kavari.DocumentDebugOptions");
    const CBatchPagesArray noPages;
    CExportInputs inputs{options, *debugOptions, noPages};
    inputs.callback = callback;
    auto exporter = VObj::CreateObject<Export::IPdfExporter>(u"OCRExport.PDFExporter");
    exporter->SetParams(CreateExportParams(TDocumentExportFormat::Pdf, inputs));
    return exporter;
}

CPortablePart CExportPagePreprocessor::PreprocessPage(const CExportPageParts& parts, IProcessingCallback* callback) {
    const VObj::CPtr<IPageProcessingData> page = MakeProcessingData(parts);
    const IDocumentOptions& options = page->GetDocumentOptions();
    const auto sessions = VObj::Make<CPageSessionHolder>(GetRecognizerSessionParams(options));
    CBatchPageDataTranslator translator(page, VObj::Make<CPageForParams>(page, *sessions), LayoutDataTypes);
    CExporterCallbackImpl exporterCallback(VObj::CPtr<IProcessingCallback>(callback), 0);
    exporterCallback.CheckCancel();
    const auto task =
        MakePdfExporter(options, callback)->PreparePage(*VObj::Make<CPageDataImpl>(translator), exporterCallback);
    return StorePart(VObj::Make<CExportPagePreprocessedData>(task).Get());
}

}  // namespace Kavari
