#pragma once

#include "Options/Translators/ObjectsExtractionOptionsTranslator.h"

#include <DocumentProcessing/IProcessingSession.h>
#include <Kavari/IDocumentPage.h>
#include <Kavari/IImagePreprocessOperations.h>
#include <Kavari/IPageAnalysisOptions.h>

namespace Kavari {

/// What parameters ask of the page that they are for.
class IPageForParams : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IDocumentOptions> GetDocumentOptions() const = 0;
    virtual VObj::CPtr<const IDocumentDebugOptions> GetDocumentDebugOptions() const = 0;
    /// Whether the file that the page was made from tells something of its text.
    virtual bool HasAuxData() const = 0;
    /// Nothing until it was found out.
    virtual VObj::COptional<CImageContent> GetImageContent() const = 0;

    struct CImageMeasures {
        VObj::CSize size;
        /// Pixels to the inch.
        int32_t resolution = 0;
    };
    /// Loads the image where they are not known yet.
    virtual CImageMeasures GetImageMeasures() const = 0;
    /// The script that the page seems to be written in.
    virtual TTextGraphicsType GetTextGraphicsType() const = 0;
};

/// All that a page is analysed and recognised with.
struct CRecognitionTechnologyParams {
    DocumentProcessing::CAnalysisParams analysis;
    Lorvane::COrientationDetectionParams orientation;
    Barcodes::CBarcodeParameters barcodes;
    Synthesis::CSynthesisParams synthesis;

    bool detectBarcodes = true;
    bool detectText = true;
    bool savePageObjects = false;
    /// False when nothing is wanted that analysis of the layout could find.
    bool analyzeLayout = true;
    bool recognizeBarcodes = false;
    bool detectPageRegion = false;
    VObj::CEnumSet<TExtractedObjectType> extractedObjectTypesToTranslate;
    CPageDescription pageDescription;
};

/// What the picture of a page is looked over with before its blocks are found.
struct CAnalysisTechnologyParams {
    DocumentProcessing::CExtractions extractions;
    Lorvane::COrientationDetectionParams orientation;
    Lorvane::CDoublePageSplitDetectionParams doublePageSplit;
    Lorvane::CPageServices pageServices;
    Recognizer::CRecognizerParams recognizer;
};

/// Makes the parameters for the work on one page, or on none in particular.
class CTechnologyParamsCreator {
public:
    explicit CTechnologyParamsCreator(VObj::CPtr<const IPageForParams> page);
    CTechnologyParamsCreator(VObj::CPtr<IDocumentOptions> documentOptions,
                             VObj::CPtr<const IDocumentDebugOptions> debugOptions);

    /// Whether nothing but the text of a PDF page may be used, where the options say so.
    bool MayUseOnlyPdfText() const;

    CRecognitionTechnologyParams CreateRecognitionParams() const;
    /// The resolutions are those that the page may have; nothing leaves them open.
    CAnalysisTechnologyParams CreateAnalysisParams(VObj::COptional<VObj::CInterval> resolutions) const;
    CAnalysisTechnologyParams CreateAnalysisParamsFrom(Recognizer::CRecognizerParams recognizer,
                                                       VObj::COptional<VObj::CInterval> resolutions) const;

    Recognizer::CRecognizerParams CreateOcrParams() const;
    Lorvane::CObjectsExtractionParams CreateObjectsExtraction(const Recognizer::CRecognizerParams& recognizer) const;
    Lorvane::CPreprocessingExtractionParams CreatePreprocessingObjectsExtraction() const;
    Lorvane::COrientationDetectionParams CreateOrientationDetectionParams() const;
    Lorvane::CPageAnalysisParams CreatePageAnalysisParams() const;
    Lorvane::CTableAnalysisParams CreateTableAnalysisParams() const;
    Barcodes::CBarcodeParameters CreateBarcodeParams() const;
    Lorvane::CEmptyPageDetectionParams CreateEmptyPageDetectionParams() const;
    Synthesis::CSynthesisParams CreateSynthesisParams() const;
    VObj::CPtr<Synthesis::ISynthesisFontFactories> CreateFontParams(
        VObj::CArray<VObj::CPtr<IDocumentPage>> pages, VObj::CArray<VObj::CUnicodeString> pdfFontNames) const;

private:
    /// Null when the parameters are for no page in particular.
    VObj::CPtr<const IPageForParams> page;
    VObj::CPtr<IDocumentOptions> documentOptions;
    VObj::CPtr<const IDocumentDebugOptions> debugOptions;

    VObj::CSize GetPageSizeInPoints() const;
};

}  // namespace Kavari
