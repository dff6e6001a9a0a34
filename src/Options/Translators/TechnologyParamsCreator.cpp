#include "Options/Translators/TechnologyParamsCreator.h"

#include "Library/KavariOptions.h"
#include "Options/Translators/BlockOptionsTranslators.h"
#include "Options/Translators/OcrOptionsTranslator.h"
#include "Options/Translators/PageAnalysisOptionsTranslator.h"
#include "Options/Translators/SynthesisOptionsTranslator.h"

#include <Kavari/IObjectsExtractionOptions.h>
#include <Kavari/ISynthesisOptions.h>

namespace Kavari {

CTechnologyParamsCreator::CTechnologyParamsCreator(VObj::CPtr<const IPageForParams> pageValue)
    : page(std::move(pageValue)),
      documentOptions(page->GetDocumentOptions()),
      debugOptions(page->GetDocumentDebugOptions()) {
    VObj::Verify(documentOptions && debugOptions);
}

CTechnologyParamsCreator::CTechnologyParamsCreator(VObj::CPtr<IDocumentOptions> documentOptionsValue,
                                                   VObj::CPtr<const IDocumentDebugOptions> debugOptionsValue)
    : documentOptions(std::move(documentOptionsValue)), debugOptions(std::move(debugOptionsValue)) {
    VObj::Verify(documentOptions && debugOptions);
}

CRecognitionTechnologyParams CTechnologyParamsCreator::CreateRecognitionParams() const {
    using enum TPageAnalysisOptions;
    CRecognitionTechnologyParams params;
    params.analysis.recognizer = CreateOcrParams();
    params.analysis.extractions = {CreatePreprocessingObjectsExtraction(),
                                   CreateObjectsExtraction(params.analysis.recognizer)};
    params.analysis.page = CreatePageAnalysisParams();
    params.analysis.tables = CreateTableAnalysisParams();
    params.orientation = CreateOrientationDetectionParams();
    params.barcodes = CreateBarcodeParams();
    params.synthesis = CreateSynthesisParams();

    const IPageAnalysisOptions& options = *documentOptions->GetPageAnalysisOptions();
    const auto attributes = options.GetAttributes();
    params.detectBarcodes =
        attributes.Has(DetectBarcodes) && !GetKavariOptions()->GetAttributes().Has(TKavariOptions::BarcodesProhibited);
    params.detectText = attributes.Has(DetectText);
    params.savePageObjects = attributes.Has(SavePageObjects);
    params.analyzeLayout = attributes.Intersects({DetectText, DetectTables, DetectPictures}) ||
                           !attributes.Includes({ProhibitSeparatorDetection, ProhibitSolidLayerDetection});
    params.recognizeBarcodes = attributes.Has(RecognizeBarcodes);
    params.detectPageRegion = attributes.Has(DetectPageRegion);
    params.extractedObjectTypesToTranslate = options.GetExtractedObjectTypesToTranslate();
    params.pageDescription = options.GetPageDescription();
    return params;
}

CAnalysisTechnologyParams CTechnologyParamsCreator::CreateAnalysisParams(
    VObj::COptional<VObj::CInterval> resolutions) const {
    return CreateAnalysisParamsFrom(CreateOcrParams(), resolutions);
}

CAnalysisTechnologyParams CTechnologyParamsCreator::CreateAnalysisParamsFrom(
    Recognizer::CRecognizerParams recognizer, VObj::COptional<VObj::CInterval> resolutions) const {
    // Nothing is learnt from a picture that may yet be turned.
    recognizer.flags.Remove(Recognizer::TRecognizerFlag::TrainUserPattern);
    CAnalysisTechnologyParams params;
    params.extractions = {CreatePreprocessingObjectsExtraction(), CreateObjectsExtraction(recognizer)};
    params.orientation = CreateOrientationDetectionParams();
    params.pageServices = {.languages = recognizer.languages, .isEnabled = true, .resolutions = resolutions};
    params.recognizer = std::move(recognizer);
    return params;
}

Recognizer::CRecognizerParams CTechnologyParamsCreator::CreateOcrParams() const {
    return COcrOptionsTranslator(documentOptions).CreateRecognizerParams(MayUseOnlyPdfText());
}

Lorvane::CObjectsExtractionParams CTechnologyParamsCreator::CreateObjectsExtraction(
    const Recognizer::CRecognizerParams& recognizer) const {
    const auto guess = [this] { return page ? page->GetTextGraphicsType() : TTextGraphicsType::Universal; };
    return CObjectsExtractionOptionsTranslator(documentOptions, debugOptions)
        .CreateObjectsExtraction(MayUseOnlyPdfText(), recognizer, guess);
}

Lorvane::CPreprocessingExtractionParams CTechnologyParamsCreator::CreatePreprocessingObjectsExtraction() const {
    return Kavari::CreatePreprocessingObjectsExtraction(*documentOptions->GetObjectsExtractionOptions());
}

Lorvane::COrientationDetectionParams CTechnologyParamsCreator::CreateOrientationDetectionParams() const {
    return Kavari::CreateOrientationDetectionParams(*documentOptions->GetOrientationOptions());
}

Lorvane::CPageAnalysisParams CTechnologyParamsCreator::CreatePageAnalysisParams() const {
    return CPageAnalysisOptionsTranslator(documentOptions).CreatePageAnalysisParams(GetPageSizeInPoints());
}

Lorvane::CTableAnalysisParams CTechnologyParamsCreator::CreateTableAnalysisParams() const {
    return CPageAnalysisOptionsTranslator(documentOptions).CreateTableAnalysisParams();
}

Barcodes::CBarcodeParameters CTechnologyParamsCreator::CreateBarcodeParams() const {
    return CBarcodeBlockOptionsTranslator(*documentOptions->GetBarcodeBlockOptions()).CreateBarcodeParameters();
}

Lorvane::CEmptyPageDetectionParams CTechnologyParamsCreator::CreateEmptyPageDetectionParams() const {
    return Kavari::CreateEmptyPageDetectionParams(*documentOptions->GetEmptyPageDetectionOptions(), CreateOcrParams());
}

Synthesis::CSynthesisParams CTechnologyParamsCreator::CreateSynthesisParams() const {
    return CSynthesisOptionsTranslator(documentOptions, debugOptions).CreateSynthesisParams();
}

VObj::CPtr<Synthesis::ISynthesisFontFactories> CTechnologyParamsCreator::CreateFontParams(
    VObj::CArray<VObj::CPtr<IDocumentPage>> pages, VObj::CArray<VObj::CUnicodeString> pdfFontNames) const {
    const bool addPdfStandardFonts =
        documentOptions->GetSynthesisOptions()->GetAttributes().Has(TSynthesisOptions::UsePdfStandardFonts);
    return CFontFactoryCreator(VObj::CPtr(documentOptions->GetFontsOptions()), std::move(pages),
                               std::move(pdfFontNames))
        .CreateSynthesisFontFactories(addPdfStandardFonts);
}

bool CTechnologyParamsCreator::MayUseOnlyPdfText() const {
    if (!page || documentOptions->GetOcrOptions()->GetAttributes().Has(
                     TOcrOptions::DontIgnoreUseOnlyPdfTextOnPagesWithNoAuxData)) {
        return true;
    }
    const auto content = page->GetImageContent();
    return page->HasAuxData() && (!content || content->form == TImageContentForm::ImageWithText);
}

VObj::CSize CTechnologyParamsCreator::GetPageSizeInPoints() const {
    constexpr int64_t PointsToTheInch = 72;
    if (!page) {
        return {};
    }
    const auto [size, resolution] = page->GetImageMeasures();
    VObj::Verify(resolution >= 1);
    const auto toPoints = [&](int32_t pixels) { return static_cast<int32_t>(pixels * PointsToTheInch / resolution); };
    return {toPoints(size.width), toPoints(size.height)};
}

}  // namespace Kavari
