/*
 * Fills the document and page steps of IDebugOptions with overrides that end in the same error, so
 * that a class built on this one can be asked for them without doing any work. The overrides
 * ignore their arguments and share one private helper, Refuse, which raises
 * ERR_KV_GENERIC_TEXT_ERROR with a fixed text. The class keeps no state and needs no order of
 * calls, and it leaves the option values and the setups of the interface to others.
 */
#pragma once

#include "Foundation/Messages.h"

#include <Kavari/IDebugOptions.h>

#include <VObj/Errors/Exceptions.h>

namespace Kavari {

/// The steps that the debug options run on documents and pages. There are no documents yet, so each
/// raises an error.
class CDebugEntryPoints : public IDebugOptions {
public:
    // No return statement is needed here or in the other overrides with a result, because Refuse
    // is marked noreturn.
    Result CreatePdfExportProfilesStorage(VObj::CUnicodeStringView) override { Refuse(); }
    void RunDocumentSynchronizer(IDocument&) override { Refuse(); }
    void SynthesizeDocument(IDocument&, const Pages&, IProcessingCallback*) override { Refuse(); }
    void SynthesizePageGroups(IDocument&, const Pages&) override { Refuse(); }
    void StorePageImageDocuments(IDocument&, const Pages&) override { Refuse(); }
    Result CreateUndoStackPrinter(VObj::IObject&) override { Refuse(); }
    void ResetPageSessions(IDocument&) override { Refuse(); }
    void ReleasePageSession(IDocumentPage&) override { Refuse(); }
    Result CreatePageProcessingData(IDocumentPage&) override { Refuse(); }
    void ResetPdfDocumentsCache(IDocument&) override { Refuse(); }
    VObj::CUnicodeString GetPageInfoText(IDocumentPage&) override { Refuse(); }
    Result CreateImagePreprocessingObjectsExtractionParams(IDocument&) override { Refuse(); }
    Result CreatePageRecognitionParams(IDocumentPage&) override { Refuse(); }
    Result CreatePageAnalysisParams(IDocument&, int32_t) override { Refuse(); }
    Result CreateTableAnalysisParams(IDocument&) override { Refuse(); }
    Result CreateRecognizerParams(IDocument&) override { Refuse(); }
    Result CreateOrientationDetectionParams(IDocument&) override { Refuse(); }
    Result CreateBarcodeParams(IDocument&) override { Refuse(); }
    Result CreateTechnologyPageData(IDocumentPage&) override { Refuse(); }
    Result CreateSynthesisParams(IDocument&) override { Refuse(); }
    void RunTestPageProcessor(IDocument&, const Pages&) override { Refuse(); }
    Result RoundTripLayout(VObj::CPtr<VObj::IObject>&, IDocumentPage&) override { Refuse(); }
    Result CreateDocumentSupplier(IDocument&, const Pages&, bool) override { Refuse(); }
    Result CreateInjectTextModificator(IDocument&, const Pages&) override { Refuse(); }
    Result CreateFontFactory(IDocument&, const Pages&) override { Refuse(); }
    Result CreateExportPagePreprocessor(VObj::IObject&) override { Refuse(); }

private:
    // The noreturn mark is a promise to the compiler: if GenerateCheck came back, behavior would
    // be undefined. An override that gets a real body must drop its call of this.
    [[noreturn]] static void Refuse() {
        VObj::GenerateCheck(ERR_KV_GENERIC_TEXT_ERROR,
                            u"This build of the library cannot run single steps on documents.");
    }
};

}  // namespace Kavari
