#include "Export/TwoStage/ExportPagePreprocessor.h"

#include "Export/ExporterCallback.h"
#include "Export/Params/ExportParamsCreator.h"
#include "Foundation/Tools/HashStream.h"
#include "Portable/PortablePageAttributes.h"
#include "Portable/PortableImages.h"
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

void CExportPagePreprocessedData::Serialize(VObj::CArchive& archive) {
    archive.Serialize(task);
    if (archive.IsStoring()) {
        archive.Write(hash.data(), hash.size());
    } else if (hash = {}; archive.Remaining() > 0) {
        archive.Read(hash.data(), hash.size());
    }
}

CPageHash ComputeContentHash(const CPortablePart& attributes, const CPortablePart& ocrData) {
    VeskTools::CHashStream<VeskTools::CMD5Context> stream;
    stream.Archive().Store(OpenPart<CPortablePageAttributes>(attributes)->GetRecord().imageChangeEvent.Time());
    ocrData->Serialize(stream.Archive());
    return stream.GetHash();
}

CExportPageWork::CExportPageWork(const CExportPageParts& parts)
    : source(MakeProcessingData(parts)),
      sessions(VObj::Make<CPageSessionHolder>(GetRecognizerSessionParams(source->GetDocumentOptions()))),
      pageTranslator(source, VObj::Make<CPageForParams>(source, *sessions), LayoutDataTypes) {}

CPageDataImpl::CSourceReader CExportPageWork::MakeSourceReader(const CPortablePart& sourceImage) const {
    return [image = sourceImage, page = source] {
        return image ? OpenPart<CPortableSourceImage>(image)->ExtractToTempFile(page->GetDocumentOptions()) : nullptr;
    };
}

CPortablePart CExportPagePreprocessor::PreprocessPage(const CExportPageParts& parts, IProcessingCallback* callback) {
    const auto page = VObj::Make<CExportPageDataImpl>(parts);
    CExporterCallbackImpl exporterCallback(VObj::CPtr<IProcessingCallback>(callback), 0);
    exporterCallback.CheckCancel();
    const auto documentData =
        parts.documentData ? OpenPart<TextLayout::IDocumentGlobalData>(parts.documentData, u"Text.DocumentGlobalData")
                           : nullptr;
    const auto styles = documentData ? documentData->GetStyles() : nullptr;
    const auto task = MakePdfExporter(page->GetOptions(), callback)->PreparePage(*page, styles.Get(), exporterCallback);
    const CPageHash hash = parts.attributes ? ComputeContentHash(parts.attributes, parts.ocrData) : CPageHash();
    return StorePart(VObj::Make<CExportPagePreprocessedData>(task, hash).Get());
}

}  // namespace Kavari
