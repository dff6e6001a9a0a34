/*
 * Each Translate builds a new translator from whatever the setters have stored, keeps it for later
 * questions and runs it.
 */
#include "Layout/Translators/LayoutTranslators.h"

#include "Options/Translators/DPToEngineDocumentOptionsTranslator.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari::LayoutTranslate {

namespace {

// Copies the values out of a parameter object. Null gives an empty optional, so a parameter that
// was not set stays unset.
template <class Record>
VObj::COptional<Record> GetValues(const VObj::CPtr<VObj::TParams<Record>>& params) {
    return params ? VObj::COptional<Record>(params->values) : std::nullopt;
}

}  // namespace

void CDocumentProcessingToKavari::Translate(DocumentProcessing::ILayout& source, ILayout& target) {
    // Replaces the translator of the former run, so the finders answer for this run from here on.
    translator = std::make_unique<CDPToEngineLayoutTranslator>(
        CDPToEngineLayoutTranslator::CSettings{.keptBlocks = keptBlocks, .prototypes = prototypes});
    translator->Run(source, target);
}

VObj::CPtr<DocumentProcessing::ILayout> CKavariToDocumentProcessing::Translate(ILayout& source) {
    // The same parameter objects are used twice: here for the document options, and below as the
    // values that the parameters of all blocks begin with.
    const CDPToEngineDocumentOptionsTranslator options{
        .base = documentOptions,
        .recognizerParams = recognizerParams,
        .objectsExtractionParams = extractionParams,
        .textBlockParams = textBlockParams,
        .barcodeParams = barcodeParams,
    };
    // References got from GetAutoAnalysisRegions end here, with the former translator.
    translator = std::make_unique<CEngineToDPLayoutTranslator>(CEngineToDPLayoutTranslator::CSettings{
        .documentOptions = options.CreateDocumentOptions(),
        .debugOptions = VObj::CreateObject<IDocumentDebugOptions>(u"Kavari.DocumentDebugOptions"),
        .allowsOnlyPdfText = true,
        .recognizerParams = GetValues(recognizerParams),
        .extractionParams = GetValues(extractionParams),
        .textBlockParams = GetValues(textBlockParams),
        .barcodeParams = GetValues(barcodeParams),
    });
    return translator->Run(source);
}

}  // namespace Kavari::LayoutTranslate
