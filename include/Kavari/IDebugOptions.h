#pragma once

#include <Kavari/IDocumentDebugOptions.h>

namespace Kavari {

class IDocument;
class IDocumentPage;
class IProcessingCallback;
struct CExportPageParts;

VOBJ_ENUM(TDebugOptions, 7, DontSetPDFFormatCompatibilityFlags, EnableLogs, DontSwitchTrainingOff,
          TreatPdfWithTextLikeCommonImage, DenyImageChangeResolutionWhileAdd, UseBriscaRecognizerSessionParams = 6);

/// What testers and support staff set for the whole process, outside the options of documents. Made
/// by name, "Kavari.DebugOptionsClass"; everybody gets the same object. Its values survive between
/// runs in the user's setups: the library's start reads them and its end writes them back. Changes are
/// not announced, and there is no lock: set them before the work begins, but after that start, which puts
/// the setups in the place of what was set earlier. Making "Kavari.KavariLibrary" brings it about. These switches have
/// no effect: `EnableLogs`, `DontSwitchTrainingOff`, `TreatPdfWithTextLikeCommonImage` and
/// `DenyImageChangeResolutionWhileAdd`.
class IDebugOptions : public IOptionsBase<TDebugOptions> {
public:
    /// Nothing, unless every text is to be read as one of this type.
    KAVARI_OPTION(VObj::COptional<int32_t>, ForceTextType);
    // How many processes work in parallel, and how many of them at a time; -1 leaves it to the library.
    KAVARI_OPTION(int32_t, ParallelProcessesNumber);
    KAVARI_OPTION(int32_t, ParallelSemaphoreNumber);
    // A font and its size, kept without effect; empty and -1 stand for none.
    KAVARI_OPTION(VObj::CUnicodeString, TechFontName);
    KAVARI_OPTION(int32_t, TechFontSize);
    /// Replaces the profile of every PDF export unless it is empty.
    KAVARI_OPTION(VObj::CUnicodeString, PdfExportProfile);
    /// Free text for test programs.
    KAVARI_OPTION(VObj::CUnicodeString, DebugString);

    /// What the debug options of new documents begin with. The object belongs to these options.
    virtual IDocumentDebugOptions* GetDocumentDebugOptionsTemplate() const = 0;
    /// Always the stored setup's present value.
    virtual int32_t GetPageCountInExportSplit() const = 0;

    virtual void ReadSetups() = 0;
    /// Stores what was changed since the setups were last read, so that of two processes neither undoes
    /// the other's changes.
    virtual void WriteSetups() = 0;
    /// `ResetToDefaults` does the same.
    virtual void ResetAndReadSetups() = 0;

    // Each of the following runs one inner step of the library on a document or on pages, and answers
    // the object that the step makes.

    using Pages = VObj::CArray<VObj::CPtr<IDocumentPage>>;
    using Result = VObj::CPtr<VObj::IObject>;

    virtual Result CreatePdfExportProfilesStorage(VObj::CUnicodeStringView name) = 0;
    virtual void RunDocumentSynchronizer(IDocument& document) = 0;
    virtual void SynthesizeDocument(IDocument& document, const Pages& pages, IProcessingCallback* callback) = 0;
    virtual void SynthesizePageGroups(IDocument& document, const Pages& pages) = 0;
    virtual void StorePageImageDocuments(IDocument& document, const Pages& pages) = 0;
    virtual Result CreateUndoStackPrinter(VObj::IObject& printed) = 0;
    virtual void ResetPageSessions(IDocument& document) = 0;
    virtual void ReleasePageSession(IDocumentPage& page) = 0;
    virtual Result CreatePageProcessingData(IDocumentPage& page) = 0;
    virtual void ResetPdfDocumentsCache(IDocument& document) = 0;
    virtual VObj::CUnicodeString GetPageInfoText(IDocumentPage& page) = 0;
    virtual Result CreateImagePreprocessingObjectsExtractionParams(IDocument& document) = 0;
    virtual Result CreatePageRecognitionParams(IDocumentPage& page) = 0;
    virtual Result CreatePageAnalysisParams(IDocument& document, int32_t mode) = 0;
    virtual Result CreateTableAnalysisParams(IDocument& document) = 0;
    virtual Result CreateRecognizerParams(IDocument& document) = 0;
    virtual Result CreateOrientationDetectionParams(IDocument& document) = 0;
    virtual Result CreateBarcodeParams(IDocument& document) = 0;
    /// The caller holds the page's lock.
    virtual Result CreateTechnologyPageData(IDocumentPage& page) = 0;
    virtual Result CreateSynthesisParams(IDocument& document) = 0;
    virtual void RunTestPageProcessor(IDocument& document, const Pages& pages) = 0;
    /// Takes over the given layout and leaves its holder empty.
    virtual Result RoundTripLayout(VObj::CPtr<VObj::IObject>& layout, IDocumentPage& page) = 0;
    virtual Result CreateDocumentSupplier(IDocument& document, const Pages& pages, bool flag) = 0;
    virtual Result CreateInjectTextModificator(IDocument& document, const Pages& pages) = 0;
    virtual Result CreateFontFactory(IDocument& document, const Pages& pages) = 0;
    /// Page data, as the exporter of PDF files reads them.
    virtual Result CreateExportPagePreprocessor(const CExportPageParts& source) = 0;
};

}  // namespace Kavari
