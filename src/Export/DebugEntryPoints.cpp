#include "Export/DebugEntryPoints.h"

#include "Document/Batch/Batch.h"
#include "Document/DocumentSynthesis/DocumentSupplier.h"
#include "Document/DocumentSynthesis/DocumentSynthesizer.h"
#include "Document/DocumentSynthesis/PageDataSupplier.h"
#include "Document/Pages/BatchPageProcessor.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Pages/PageSetProcessor.h"
#include "Document/Read/BatchPageDataTranslator.h"
#include "Document/Read/PageForParams.h"
#include "Document/Read/PageSessionHolder.h"
#include "Export/TwoStage/ExportPagePreprocessor.h"
#include "Layout/Translators/DPToEngineLayoutTranslator.h"
#include "Options/Translators/TechnologyParamsCreator.h"

#include <Export/IPdfParamsStorage.h>
#include <Kavari/IDocumentOperation.h>
#include <Kavari/IDocumentProcessor.h>
#include <Kavari/IImageDocumentContainer.h>
#include <Kavari/ILayoutOptions.h>
#include <Kavari/IUndoStackDebugPrinter.h>
#include <Kavari/ImageOperations.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

CBatch& AsBatch(IDocument& document) {
    auto* const batch = dynamic_cast<CBatch*>(&document);
    VObj::Verify(batch != nullptr);
    return *batch;
}

CBatch& BatchOf(IDocumentPage& page) {
    return AsBatch(AsBatchPage(page).GetDocument());
}

CTechnologyParamsCreator MakeCreator(IDocument& document) {
    return {VObj::CPtr<IDocumentOptions>(&document.GetOptions()),
            VObj::CPtr<const IDocumentDebugOptions>(&AsBatch(document).GetDocumentDebugOptions())};
}

template <class Record>
VObj::CPtr<VObj::IObject> MakeResult(Record record) {
    return VObj::Make<VObj::TParams<Record>>(std::move(record));
}

/// Has pages keep pictures that they have made from their source images.
class CDebugStoreImageDocumentProcessor final : public CBatchPageProcessor {
public:
    using CBatchPageProcessor::CBatchPageProcessor;

private:
    void ProcessPage() override {
        if (!GetPage().GetStoredDataTypes().Has(TDocumentPageDataType::Image)) {
            GetPage().GetImageDocument();
            GetPage().MarkItemChanged(TDocumentPageDataType::Image);
        }
    }
};

}  // namespace

auto CDebugEntryPoints::CreatePdfExportProfilesStorage(VObj::CUnicodeStringView name) -> Result {
    const auto storage = VObj::CreateObject<Export::IPdfParamsStorage>(u"Export.PdfParamsStorageClass");
    storage->Load(VObj::FileSystem::MergePath(VObj::FileSystem::GetBinariesDir(), u"DefaultProfiles.peps"));
    return storage->FindPictures(name);
}

void CDebugEntryPoints::RunDocumentSynchronizer(IDocument& document) {
    AsBatch(document).RunSynchronizer();
}

void CDebugEntryPoints::SynthesizeDocument(IDocument& document, const Pages& pages, IProcessingCallback* callback) {
    CDocumentSynthesizer(AsBatch(document)).Synthesize(pages, callback);
}

/// Pages are synthesised together here, whether or not they make a group.
void CDebugEntryPoints::SynthesizePageGroups(IDocument& document, const Pages& pages) {
    CDocumentSynthesizer(AsBatch(document)).Synthesize(pages, nullptr);
}

void CDebugEntryPoints::StorePageImageDocuments(IDocument& document, const Pages& pages) {
    CBatch& batch = AsBatch(document);
    CDebugStoreImageDocumentProcessor processor(batch);
    CPageSetProcessor run(batch, processor, nullptr, nullptr);
    run.SetPages(MakeBatchPagesArray(pages));
    run.Process();
}

auto CDebugEntryPoints::CreateUndoStackPrinter(VObj::IObject& printed) -> Result {
    return VObj::CreateObject<IUndoStackDebugPrinter>(u"Kavari.UndoStackDebugPrinter")->Print(printed);
}

void CDebugEntryPoints::ResetPageSessions(IDocument& document) {
    AsBatch(document).GetPageSessionHolder().ReleaseAllSessions();
}

void CDebugEntryPoints::ReleasePageSession(IDocumentPage& page) {
    BatchOf(page).GetPageSessionHolder().ReleasePageSession(page.GetId());
}

auto CDebugEntryPoints::CreatePageProcessingData(IDocumentPage& page) -> Result {
    const CBatchPagesLock lock(AsBatchPage(page));
    const auto data = VObj::Make<CPageBasedProcessingData>(AsBatchPage(page));
    return BatchOf(page).GetPageSessionHolder().GetPageSession(*data);
}

void CDebugEntryPoints::ResetPdfDocumentsCache(IDocument& document) {
    AsBatch(document).GetPageSessionHolder().ClearPdfDocumentsCache();
}

VObj::CUnicodeString CDebugEntryPoints::GetPageInfoText(IDocumentPage& page) {
    return AsBatchPage(page).GetInfoText();
}

auto CDebugEntryPoints::CreateImagePreprocessingObjectsExtractionParams(IDocument& document) -> Result {
    return MakeResult(MakeCreator(document).CreatePreprocessingObjectsExtraction());
}

auto CDebugEntryPoints::CreatePageRecognitionParams(IDocumentPage& page) -> Result {
    const CBatchPagesLock lock(AsBatchPage(page));
    const auto data = VObj::Make<CPageBasedProcessingData>(AsBatchPage(page));
    const CTechnologyParamsCreator creator(VObj::Make<CPageForParams>(data, BatchOf(page).GetPageSessionHolder()));
    return MakeResult(creator.CreateObjectsExtraction(creator.CreateOcrParams()));
}

auto CDebugEntryPoints::CreatePageAnalysisParams(IDocument& document, int32_t) -> Result {
    return MakeResult(MakeCreator(document).CreatePageAnalysisParams());
}

auto CDebugEntryPoints::CreateTableAnalysisParams(IDocument& document) -> Result {
    return MakeResult(MakeCreator(document).CreateTableAnalysisParams());
}

auto CDebugEntryPoints::CreateRecognizerParams(IDocument& document) -> Result {
    return MakeResult(MakeCreator(document).CreateOcrParams());
}

auto CDebugEntryPoints::CreateOrientationDetectionParams(IDocument& document) -> Result {
    return MakeResult(MakeCreator(document).CreateOrientationDetectionParams());
}

auto CDebugEntryPoints::CreateBarcodeParams(IDocument& document) -> Result {
    return MakeResult(MakeCreator(document).CreateBarcodeParams());
}

auto CDebugEntryPoints::CreateTechnologyPageData(IDocumentPage& page) -> Result {
    VObj::Verify(page.IsLockHeld());
    const auto data = VObj::Make<CPageBasedProcessingData>(AsBatchPage(page));
    CBatchPageDataTranslator translator(data, VObj::Make<CPageForParams>(data, BatchOf(page).GetPageSessionHolder()),
                                        LayoutDataTypes);
    return translator.GetLayout();
}

auto CDebugEntryPoints::CreateSynthesisParams(IDocument& document) -> Result {
    return MakeResult(MakeCreator(document).CreateSynthesisParams());
}

/// Splits scans of business cards.
void CDebugEntryPoints::RunTestPageProcessor(IDocument& document, const Pages& pages) {
    const auto operation =
        AsBatch(document).GetProcessor().CreateProcessImageOperation(TImageOperation::SplitBusinessCards, nullptr);
    operation->AddPages(pages);
    const VObj::CRollback stopping([&] { operation->Stop(); });
    operation->Start({});
    VObj::CreateObject<IDocumentOperationWaiter>(u"Kavari.DocumentOperationWaiter")->WaitForCompletion(*operation);
}

auto CDebugEntryPoints::RoundTripLayout(VObj::CPtr<VObj::IObject>& layout, IDocumentPage& page) -> Result {
    const auto source = VObj::As<DocumentProcessing::ILayout>(std::exchange(layout, nullptr));
    VObj::Verify(static_cast<bool>(source));
    const VObj::CPtr<IDocumentOptions> options(&BatchOf(page).GetOptions());
    const bool hasPrototypes =
        options->GetLayoutOptions()->GetAttributes().Has(TLayoutOptions::TuneNullableBlockOptions);
    const auto result = VObj::CreateObject<ILayout>(u"Kavari.Layout");
    CDPToEngineLayoutTranslator({.prototypes = hasPrototypes ? options : nullptr}).Run(*source, *result);
    return result;
}

auto CDebugEntryPoints::CreateDocumentSupplier(IDocument& document, const Pages& pages, bool flag) -> Result {
    return VObj::Make<CDocumentSupplier>(AsBatch(document), MakeBatchPagesArray(pages),
                                         CDocumentSupplier::EAccess::Read, flag);
}

auto CDebugEntryPoints::CreateInjectTextModificator(IDocument& document, const Pages& pages) -> Result {
    return VObj::Make<CPageDataSupplier>(AsBatch(document), MakeBatchPagesArray(pages), document.GetOptions());
}

auto CDebugEntryPoints::CreateFontFactory(IDocument& document, const Pages& pages) -> Result {
    return MakeCreator(document).CreateFontParams(pages, document.GetPdfFontNames());
}

auto CDebugEntryPoints::CreateExportPagePreprocessor(const CExportPageParts& source) -> Result {
    return VObj::Make<CExportPageDataImpl>(source);
}

}  // namespace Kavari
