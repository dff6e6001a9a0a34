#pragma once

#include <Recognizer/Params.h>

/// What page analysis is told: how texts, separators and pictures are told apart, which way up a page is, where its
/// blocks lie, whether it is empty.
namespace Lorvane {

/// The script of a text as the component counts: the numbers of `TTextGraphicsType` up to `Universal`, and this one.
constexpr int32_t UnknownTextGraphics = -1;

/// "Lorvane.PreprocessingExtractionParams": for the search that image preprocessing needs.
struct CPreprocessingExtractionParams {
    bool removeGarbage = false;
    bool extractPorousText = false;
    bool detectMatrixPrinter = false;
    bool removeTexture = false;

    /// Version 0, the fields.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(removeGarbage, extractPorousText, detectMatrixPrinter, removeTexture);
    }
    friend bool operator==(const CPreprocessingExtractionParams&, const CPreprocessingExtractionParams&) = default;
};

/// "Lorvane.ObjectsExtractionParams": for the search that analysis and recognition build on.
struct CObjectsExtractionParams {
    int32_t textGraphicsType = UnknownTextGraphics;
    bool fastMode = false;
    bool prohibitColorOrGrayImage = false;
    /// Whether the image is looked at, the text of a PDF page, or both.
    Kavari::TObjectsExtractionXInfoMode xInfoMode = Kavari::TObjectsExtractionXInfoMode::RasterAndXInfo;
    bool aggressiveTextExtraction = false;
    bool prohibitDottedSeparators = false;
    bool prohibitInvertedZones = false;
    bool allow4DigitsHieroglyphs = false;
    bool saveMemory = false;

    /// Version 0, the fields.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(textGraphicsType, fastMode, prohibitColorOrGrayImage, xInfoMode, aggressiveTextExtraction,
                          prohibitDottedSeparators, prohibitInvertedZones, allow4DigitsHieroglyphs, saveMemory);
        archive.Check(textGraphicsType >= UnknownTextGraphics &&
                      textGraphicsType <= static_cast<int32_t>(Kavari::TTextGraphicsType::Universal));
    }
    friend bool operator==(const CObjectsExtractionParams&, const CObjectsExtractionParams&) = default;
};

using IPreprocessingExtractionParams = VObj::TParams<CPreprocessingExtractionParams>;
using IObjectsExtractionParams = VObj::TParams<CObjectsExtractionParams>;

/// "Lorvane.ObjectsExtraction" makes both kinds.
class IObjectsExtraction : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IPreprocessingExtractionParams> CreatePreprocessingParams() = 0;
    virtual VObj::CPtr<IObjectsExtractionParams> CreateParams(int32_t textGraphicsType) = 0;
};

VOBJ_ENUM(TOrientationSearch, 3, Fast, Normal, Thorough);

/// "Lorvane.OrientationDetectionParams"
struct COrientationDetectionParams {
    // Turns that are never the answer.
    bool prohibitClockwise = false;
    bool prohibitCounterClockwise = false;
    bool prohibitUpsideDown = false;
    bool detectReadingType = false;
    TOrientationSearch mode = TOrientationSearch::Normal;

    /// Version 0, the fields.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(prohibitClockwise, prohibitCounterClockwise, prohibitUpsideDown, detectReadingType, mode);
    }
    friend bool operator==(const COrientationDetectionParams&, const COrientationDetectionParams&) = default;
};
using IOrientationDetectionParams = VObj::TParams<COrientationDetectionParams>;

VOBJ_ENUM(TPageAnalysisMode, 6, Default, TextOnly = 3, TextExtraction = 5);
VOBJ_ENUM(TMixedDirections, 4, General, CjkHorizontal = 2, EuropeanBroadcastVerticalTexts);

/// "Lorvane.PageAnalysisParams"
struct CPageAnalysisParams {
    bool suppressTextOnPictures = false;
    bool prohibitShadowModel = false;
    TPageAnalysisMode mode = TPageAnalysisMode::Default;
    bool suppressPictures = false;
    bool suppressCheckmarks = false;
    bool suppressTables = false;
    bool suppressDoublePageModel = false;
    TMixedDirections mixedDirections = TMixedDirections::General;
    bool aggressiveTableDetection = false;
    bool prohibitSolidLayerDetection = false;
    bool prohibitSeparatorDetection = false;
    bool skipMainAnalysis = false;
    bool extractUncoveredText = false;
    /// In points; 0 when it is not known.
    VObj::CSize pageSize;
    Kavari::TSpeedQualityMode speedQualityMode = Kavari::TSpeedQualityMode::Fast;
    bool findHandwrittenTexts = false;
    bool detectSeals = false;
    int32_t additionalThreadsCount = 0;
    bool singleColumn = false;

    /// Version 1, the fields. Version 0 had no `singleColumn`.
    void Serialize(VObj::CArchive& archive) {
        const int32_t version = archive.SerializeVersion(1);
        archive.Serialize(suppressTextOnPictures, prohibitShadowModel, mode, suppressPictures, suppressCheckmarks,
                          suppressTables, suppressDoublePageModel, mixedDirections, aggressiveTableDetection,
                          prohibitSolidLayerDetection, prohibitSeparatorDetection, skipMainAnalysis,
                          extractUncoveredText, pageSize, speedQualityMode, findHandwrittenTexts, detectSeals,
                          additionalThreadsCount);
        if (version >= 1) {
            archive.Serialize(singleColumn);
        }
    }
    friend bool operator==(const CPageAnalysisParams&, const CPageAnalysisParams&) = default;
};
using IPageAnalysisParams = VObj::TParams<CPageAnalysisParams>;

/// Tables of a form that is known beforehand.
VOBJ_ENUM(TTableStructure, 11, FinancialReport = 2, FinancialReportWithoutLines = 10);

/// "Lorvane.TableAnalysisParams"
struct CTableAnalysisParams {
    bool singleLineTables = false;
    bool splitBySeparators = false;
    bool detectCellsInversion = false;
    bool detectCellsOrientation = false;
    /// The forms that are looked for first.
    VObj::CEnumSet<TTableStructure> favoredStructures;

    /// Version 0, the fields.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(singleLineTables, splitBySeparators, detectCellsInversion, detectCellsOrientation,
                          favoredStructures);
    }
    friend bool operator==(const CTableAnalysisParams&, const CTableAnalysisParams&) = default;
};
using ITableAnalysisParams = VObj::TParams<CTableAnalysisParams>;

/// What lies at the page's edges and is not looked at, in inches.
struct CRestrictionRect {
    VObj::rational left;
    VObj::rational top;
    VObj::rational right;
    VObj::rational bottom;

    /// The fields.
    void Serialize(VObj::CArchive& archive) { archive.Serialize(left, top, right, bottom); }
    friend bool operator==(const CRestrictionRect&, const CRestrictionRect&) = default;
};

/// "Lorvane.EmptyPageDetectionParams": a page with more than this is not empty. -1 stands for no limit.
struct CEmptyPageDetectionParams {
    int32_t maxBlackPercentage = -1;
    int32_t maxAlphabetLetters = -1;
    int32_t maxTextObjects = -1;
    VObj::COptional<CRestrictionRect> margins;
    /// How the letters are read that are counted.
    VObj::COptional<Recognizer::CRecognizerParams> recognizer;

    /// Version 0, the fields.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(maxBlackPercentage, maxAlphabetLetters, maxTextObjects, margins, recognizer);
    }
    friend bool operator==(const CEmptyPageDetectionParams&, const CEmptyPageDetectionParams&) = default;
};
using IEmptyPageDetectionParams = VObj::TParams<CEmptyPageDetectionParams>;

/// "Lorvane.TextTypeDetectionParams"
struct CTextTypeDetectionParams {
    /// The types to choose from.
    VObj::CEnumSet<Recognizer::TRecognizerTextType> textTypes;

    /// Version 0, the field.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(textTypes);
    }
    friend bool operator==(const CTextTypeDetectionParams&, const CTextTypeDetectionParams&) = default;
};
using ITextTypeDetectionParams = VObj::TParams<CTextTypeDetectionParams>;

/// "Lorvane.DoublePageSplitDetectionParams": nothing can be chosen yet.
struct CDoublePageSplitDetectionParams {
    /// Version 0.
    void Serialize(VObj::CArchive& archive) { archive.SerializeVersion(0); }
    friend bool operator==(const CDoublePageSplitDetectionParams&, const CDoublePageSplitDetectionParams&) = default;
};
using IDoublePageSplitDetectionParams = VObj::TParams<CDoublePageSplitDetectionParams>;

/// "Lorvane.PageServices": what is found out of a page as a whole, for texts in some languages.
struct CPageServices {
    VObj::CArray<Kavari::CRecognitionLanguage> languages;
    bool isEnabled = false;
    /// The resolutions that the page may have; nothing leaves it open.
    VObj::COptional<VObj::CInterval> resolutions;

    /// Version 0, the fields.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(languages, isEnabled, resolutions);
    }
    friend bool operator==(const CPageServices&, const CPageServices&) = default;
};
using IPageServices = VObj::TParams<CPageServices>;

}  // namespace Lorvane
