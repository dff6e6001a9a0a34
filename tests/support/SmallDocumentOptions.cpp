#include "support/SmallDocumentOptions.h"

#include "Options/DefaultOptions.h"
#include "Tools/KavariActualInitParams.h"

#include <VObj/Archive/StoredObjects.h>

namespace Tests {

const Kavari::COptionTable& CSmallDocumentOptions::Table() const {
    static constexpr Kavari::COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(RecognizerThreadsCount, recognizerThreadsCount),
        KAVARI_CHILD(BarcodeBlockOptions, barcodeBlockOptions),
        KAVARI_CHILD(BusinessCardSynthesisOptions, businessCardSynthesisOptions),
        KAVARI_CHILD(EmptyPageDetectionOptions, emptyPageDetectionOptions),
        KAVARI_CHILD(ExportOptions, exportOptions),
        KAVARI_CHILD(FontsOptions, fontsOptions),
        KAVARI_CHILD(LayoutOptions, layoutOptions),
        KAVARI_CHILD(ObjectsExtractionOptions, objectsExtractionOptions),
        KAVARI_CHILD(OcrOptions, ocrOptions),
        KAVARI_CHILD(OrientationOptions, orientationOptions),
        KAVARI_CHILD(PageAnalysisOptions, pageAnalysisOptions),
        KAVARI_CHILD(PreprocessOptions, preprocessOptions),
        KAVARI_CHILD(SynthesisOptions, synthesisOptions),
        KAVARI_CHILD(TextBlockOptions, textBlockOptions),
        KAVARI_CHILD(TextDocumentOptions, textDocumentOptions),
    };
    static constexpr Kavari::COptionTable table({.fields = fields});
    return table;
}

const Kavari::IDocumentOptions* CSmallDocumentOptions::Defaults() const {
    return &Kavari::DefaultDocumentOptions();
}

VObj::CPtr<Kavari::ILanguageDatabase> CSmallDocumentOptions::CreateFilteredLanguageDatabase(VObj::CUnicodeStringView) {
    VObj::GenerateInternalError();
}

void CSmallDocumentOptions::CopyTo(IDocumentOptions& target, Kavari::CDocumentOptionsParts,
                                   Kavari::COcrOptionsParts) const {
    VObj::CopyObject(*this, target);
}

Kavari::IDocumentOptions& ResetDefaultDocumentOptions() {
    Kavari::SetDocumentOptionsFactory(
        [] { return VObj::CPtr<Kavari::IDocumentOptions>(VObj::Make<CSmallDocumentOptions>()); });
    auto& defaults = const_cast<Kavari::IDocumentOptions&>(Kavari::DefaultDocumentOptions());
    dynamic_cast<Kavari::IInternalOptionsReset&>(defaults).Reset();
    return defaults;
}

}  // namespace Tests
