#pragma once

#include "Library/DebugOptions.h"

namespace Kavari {

/// "Kavari.DebugOptionsClass". The steps that it runs need every part of the library, hence its place in the uppermost
/// layer. Documents and pages that are not of this library are internal errors.
class CDebugEntryPoints final : public CDebugOptions {
public:
    Result CreatePdfExportProfilesStorage(VObj::CUnicodeStringView name) override;
    void RunDocumentSynchronizer(IDocument& document) override;
    void SynthesizeDocument(IDocument& document, const Pages& pages, IProcessingCallback* callback) override;
    void SynthesizePageGroups(IDocument& document, const Pages& pages) override;
    void StorePageImageDocuments(IDocument& document, const Pages& pages) override;
    Result CreateUndoStackPrinter(VObj::IObject& printed) override;
    void ResetPageSessions(IDocument& document) override;
    void ReleasePageSession(IDocumentPage& page) override;
    Result CreatePageProcessingData(IDocumentPage& page) override;
    void ResetPdfDocumentsCache(IDocument& document) override;
    VObj::CUnicodeString GetPageInfoText(IDocumentPage& page) override;
    Result CreateImagePreprocessingObjectsExtractionParams(IDocument& document) override;
    Result CreatePageRecognitionParams(IDocumentPage& page) override;
    Result CreatePageAnalysisParams(IDocument& document, int32_t mode) override;
    Result CreateTableAnalysisParams(IDocument& document) override;
    Result CreateRecognizerParams(IDocument& document) override;
    Result CreateOrientationDetectionParams(IDocument& document) override;
    Result CreateBarcodeParams(IDocument& document) override;
    Result CreateTechnologyPageData(IDocumentPage& page) override;
    Result CreateSynthesisParams(IDocument& document) override;
    void RunTestPageProcessor(IDocument& document, const Pages& pages) override;
    Result RoundTripLayout(VObj::CPtr<VObj::IObject>& layout, IDocumentPage& page) override;
    Result CreateDocumentSupplier(IDocument& document, const Pages& pages, bool flag) override;
    Result CreateInjectTextModificator(IDocument& document, const Pages& pages) override;
    Result CreateFontFactory(IDocument& document, const Pages& pages) override;
    Result CreateExportPagePreprocessor(const CExportPageParts& source) override;
};

}  // namespace Kavari
