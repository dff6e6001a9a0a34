#include "Options/Translators/ParamsServices.h"

#include "Library/KavariLibrary.h"
#include "Options/Translators/BlockOptionsTranslators.h"
#include "Options/Translators/ObjectsExtractionOptionsTranslator.h"
#include "Options/Translators/OcrOptionsTranslator.h"
#include "Options/Translators/PageAnalysisOptionsTranslator.h"
#include "Options/Translators/RecognitionValues.h"

#include <Kavari/IObjectsExtractionOptions.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

/// The record as an object of the component's registered class.
template <class Record>
VObj::CPtr<VObj::TParams<Record>> MakeParams(VObj::CUnicodeStringView className, Record record) {
    const auto params = VObj::CreateObject<VObj::TParams<Record>>(className);
    params->values = std::move(record);
    return params;
}

VObj::CPtr<Lorvane::IObjectsExtraction> GetObjectsExtraction() {
    return VObj::CreateObject<Lorvane::IObjectsExtraction>(u"Lorvane.ObjectsExtraction");
}

VObj::CPtr<Lorvane::IPreprocessingExtractionParams> MakePreprocessingExtraction(const IDocumentOptions& options) {
    const auto params = GetObjectsExtraction()->CreatePreprocessingParams();
    params->values = CreatePreprocessingObjectsExtraction(*options.GetObjectsExtractionOptions());
    return params;
}

VObj::CPtr<Lorvane::IObjectsExtractionParams> MakeObjectsExtraction(IDocumentOptions& options,
                                                                    IDocumentDebugOptions& debugOptions,
                                                                    bool allowOnlyPdfText) {
    const auto recognizer = COcrOptionsTranslator(VObj::CPtr(&options)).CreateRecognizerParams(allowOnlyPdfText);
    const CObjectsExtractionOptionsTranslator translator{VObj::CPtr(&options), VObj::CPtr(&debugOptions)};
    const TTextGraphicsType type = translator.DetermineTextGraphicsType(recognizer, {});
    const auto params = GetObjectsExtraction()->CreateParams(ToComponentTextGraphics(type));
    translator.FillObjectsExtraction(allowOnlyPdfText, type, params->values);
    return params;
}

}  // namespace

VObj::CPtr<Recognizer::IRecognizerParams> CSarnParamsCreator::CreateRecognizerParams(IDocumentOptions& options) {
    return MakeParams(u"RecognizerParams", COcrOptionsTranslator(VObj::CPtr(&options)).CreateRecognizerParams(true));
}

VObj::CPtr<Lorvane::IPageAnalysisParams> CSarnParamsCreator::CreatePageAnalysisParams(IDocumentOptions& options,
                                                                                      VObj::CSize pageSize) {
    return MakeParams(u"Lorvane.PageAnalysisParams",
                      CPageAnalysisOptionsTranslator(VObj::CPtr(&options)).CreatePageAnalysisParams(pageSize));
}

VObj::CPtr<Lorvane::IPreprocessingExtractionParams> CSarnParamsCreator::CreatePreprocessingObjectsExtraction(
    IDocumentOptions& options) {
    return MakePreprocessingExtraction(options);
}

VObj::CPtr<Lorvane::IObjectsExtractionParams> CSarnParamsCreator::CreateObjectsExtraction(
    IDocumentOptions& options, IDocumentDebugOptions& debugOptions) {
    return MakeObjectsExtraction(options, debugOptions, true);
}

COptionsTranslator::COptionsTranslator() {
    EnsureKavariLibrary();
}

VObj::CPtr<Recognizer::IRecognizerParams> COptionsTranslator::TranslateOptions(IDocumentOptions& options,
                                                                               bool allowOnlyPdfText) {
    return MakeParams(u"RecognizerParams",
                      COcrOptionsTranslator(VObj::CPtr(&options)).CreateRecognizerParams(allowOnlyPdfText));
}

VObj::CPtr<Recognizer::IRecognizerParams> COptionsTranslator::TranslateOptionsFor(const INullableOcrOptions& block,
                                                                                  IDocumentOptions& options,
                                                                                  bool allowOnlyPdfText) {
    return MakeParams(u"RecognizerParams",
                      COcrOptionsTranslator(VObj::CPtr(&options), block).CreateRecognizerParams(allowOnlyPdfText));
}

VObj::CPtr<Barcodes::IBarcodeParameters> COptionsTranslator::TranslateBlockOptions(IBarcodeBlockOptions& options) {
    return MakeParams(u"BarcodeParameters", CBarcodeBlockOptionsTranslator(options).CreateBarcodeParameters());
}

VObj::CPtr<Barcodes::IBarcodeParameters> COptionsTranslator::TranslateBlockOptionsFor(
    const INullableBarcodeBlockOptions& block, IBarcodeBlockOptions& options) {
    return MakeParams(u"BarcodeParameters", CBarcodeBlockOptionsTranslator(options, block).CreateBarcodeParameters());
}

VObj::CPtr<Lorvane::IObjectsExtractionParams> COptionsTranslator::TranslateObjectsExtractionOptions(
    IDocumentOptions& options, IDocumentDebugOptions& debugOptions, bool allowOnlyPdfText) {
    return MakeObjectsExtraction(options, debugOptions, allowOnlyPdfText);
}

VObj::CPtr<Lorvane::IPreprocessingExtractionParams> COptionsTranslator::TranslatePreprocessingObjectsExtractionOptions(
    IDocumentOptions& options) {
    return MakePreprocessingExtraction(options);
}

}  // namespace Kavari
