#pragma once

#include <Kavari/ISarnParamsCreator.h>

namespace Kavari {

class CSarnParamsCreator final : public ISarnParamsCreator {
public:
    VObj::CPtr<Recognizer::IRecognizerParams> CreateRecognizerParams(IDocumentOptions& options) override;
    VObj::CPtr<Lorvane::IPageAnalysisParams> CreatePageAnalysisParams(IDocumentOptions& options,
                                                                      VObj::CSize pageSize) override;
    VObj::CPtr<Lorvane::IPreprocessingExtractionParams> CreatePreprocessingObjectsExtraction(
        IDocumentOptions& options) override;
    VObj::CPtr<Lorvane::IObjectsExtractionParams> CreateObjectsExtraction(IDocumentOptions& options,
                                                                          IDocumentDebugOptions& debugOptions) override;
};

class COptionsTranslator final : public IOptionsTranslator {
public:
    COptionsTranslator();

    VObj::CPtr<Recognizer::IRecognizerParams> TranslateOptions(IDocumentOptions& options,
                                                               bool allowOnlyPdfText) override;
    VObj::CPtr<Recognizer::IRecognizerParams> TranslateOptionsFor(const INullableOcrOptions& block,
                                                                  IDocumentOptions& options,
                                                                  bool allowOnlyPdfText) override;
    VObj::CPtr<Barcodes::IBarcodeParameters> TranslateBlockOptions(IBarcodeBlockOptions& options) override;
    VObj::CPtr<Barcodes::IBarcodeParameters> TranslateBlockOptionsFor(const INullableBarcodeBlockOptions& block,
                                                                      IBarcodeBlockOptions& options) override;
    VObj::CPtr<Lorvane::IObjectsExtractionParams> TranslateObjectsExtractionOptions(IDocumentOptions& options,
                                                                                    IDocumentDebugOptions& debugOptions,
                                                                                    bool allowOnlyPdfText) override;
    VObj::CPtr<Lorvane::IPreprocessingExtractionParams> TranslatePreprocessingObjectsExtractionOptions(
        IDocumentOptions& options) override;
};

}  // namespace Kavari
