#pragma once

#include <Barcodes/Params.h>
#include <Lorvane/Params.h>
#include <Recognizer/Params.h>

/// A document's options as parameters, for other modules that drive the engine's components themselves. Each call reads
/// the options anew and gives a new object. Options must not change meanwhile.
namespace Kavari {

class IBarcodeBlockOptions;
class IDocumentDebugOptions;
class IDocumentOptions;
class INullableBarcodeBlockOptions;
class INullableOcrOptions;

/// "Kavari.SarnParamsCreator", one object for the process.
class ISarnParamsCreator : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<Recognizer::IRecognizerParams> CreateRecognizerParams(IDocumentOptions& options) = 0;
    /// The size is in points, and 0 when it is not known.
    virtual VObj::CPtr<Lorvane::IPageAnalysisParams> CreatePageAnalysisParams(IDocumentOptions& options,
                                                                              VObj::CSize pageSize) = 0;
    virtual VObj::CPtr<Lorvane::IPreprocessingExtractionParams> CreatePreprocessingObjectsExtraction(
        IDocumentOptions& options) = 0;
    virtual VObj::CPtr<Lorvane::IObjectsExtractionParams> CreateObjectsExtraction(
        IDocumentOptions& options, IDocumentDebugOptions& debugOptions) = 0;
};

/// "Kavari.OptionsTranslator": the same, also for blocks that have options of their own. The flag allows what options
/// may say of PDF pages: to use nothing but their text.
class IOptionsTranslator : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<Recognizer::IRecognizerParams> TranslateOptions(IDocumentOptions& options,
                                                                       bool allowOnlyPdfText) = 0;
    virtual VObj::CPtr<Recognizer::IRecognizerParams> TranslateOptionsFor(const INullableOcrOptions& block,
                                                                          IDocumentOptions& options,
                                                                          bool allowOnlyPdfText) = 0;
    virtual VObj::CPtr<Barcodes::IBarcodeParameters> TranslateBlockOptions(IBarcodeBlockOptions& options) = 0;
    virtual VObj::CPtr<Barcodes::IBarcodeParameters> TranslateBlockOptionsFor(const INullableBarcodeBlockOptions& block,
                                                                              IBarcodeBlockOptions& options) = 0;
    virtual VObj::CPtr<Lorvane::IObjectsExtractionParams> TranslateObjectsExtractionOptions(
        IDocumentOptions& options, IDocumentDebugOptions& debugOptions, bool allowOnlyPdfText) = 0;
    virtual VObj::CPtr<Lorvane::IPreprocessingExtractionParams> TranslatePreprocessingObjectsExtractionOptions(
        IDocumentOptions& options) = 0;
};

}  // namespace Kavari
