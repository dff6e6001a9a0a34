#pragma once

#include <VObj/Base/Enum.h>

/// The enumerations of the options for recognition, analysis and images, and of the engine's own.
/// Users write the names in settings and option files, and files hold the numbers: both stay as they
/// are, misspelt names too. A set of all values is `VObj::CEnumSet<T>::All()`.
namespace Kavari {

// The engine and the document

VOBJ_ENUM(TKavariOptions, 8, SingleUserBatches, BarcodesProhibited, AutomaticallyConvertOldBatches,
          NoLanguageRestrictions, DontFilterExceptionsInMultiFileExport, BGProcessWriteImageToDisk,
          AutomaticallyConvertTechBatches, PdfProfileProhibited);
VOBJ_ENUM(TMemoryConsumptionPolicy, 4, Minimal, Low, Normal, Extended);
VOBJ_ENUM(TDocumentOptions, 2, UseMultithreadRecognizer, UseMultithreadRecognizerStablePlanner);
/// Value 7 and those above 10 were used by older versions only.
VOBJ_ENUM(TDocumentDebugOptions, 15, DontUsePDFAuxInfo, DefaultMBResultOnBatchProcessing, DontExportLinks,
          CreateImagesOnAdd, DontCachePageSessions, DontOrientationSplitStraightenOnPDF,
          ShowSupplierReleaseFailsResults, DontDeleteExportResultsOnCancel = 8, DontSaveRestoreInfo,
          DontUseCanSafelyCorrectIndentsInPdfEditMode);
VOBJ_ENUM(TTextDocumentOptions, 7, SaveCharVariants, SaveWordVariants, RunLexicalAnalysis,
          CreateGeometricDataForLexicalTokens, SaveSymbolRects, SaveSourceSymbolRects,
          CreateLexicalTokensByRecognizeWords);
VOBJ_ENUM(TThreeStatePropertyValue, 3, Auto, Yes, No);

// Recognition

VOBJ_ENUM(TOcrOptions, 33, AutodetectFax, SaveCharacterRecognitionVariants = 3, SaveWordRecognitionVariants,
          SaveCharactersRegions, OneWordPerLine, OneLinePerBlock, ProhibitSuperscript, ProhibitSubscript,
          ProhibitItalic, ProhibitHyphenation, ProhibitInterblockHyphenation, IndependentBlockTypeDetection = 14,
          UseOnlyPdfText, IgnorePdfData, DoNotUseBuiltInPatterns = 18, AlwaysTrustPdfText, PullAndRecognize,
          AlwaysAddLatinCharacters = 22, ProhibitSmallCaps, CollectOcrLanguagesStatistics, AdvancedUrlRecognition,
          AddGothicTextType, DontIgnoreUseOnlyPdfTextOnPagesWithNoAuxData, UseFastLanguageDetectionMode,
          DisableTrashStatusClassifier, UseBadEncodingDetector = 21, PreciseNormalizedWeights = 13,
          DisableBitmapCacheTraining = 30, DisableSpellingCacheTraining, DisableSecondPassOverPage);
/// Value 4 stood for handwriting in older versions.
VOBJ_ENUM(TTextType, 13, Normal, Typewriter, Fax, Matrix, Index = 5, Ocr_A, Ocr_B, Micr_E13B, Micr_CMC7, Gothic,
          Receipt, HandWritten);
VOBJ_ENUM(TOcrSpeedQualityMode, 4, Accurate, Normal, Fast, Balanced);
VOBJ_ENUM(TOcrLanguageDetectionMode, 4, Auto, Detect, DoNotDetect = 3);
/// The same together with the switch `UseFastLanguageDetectionMode`.
VOBJ_ENUM(TCombinedLanguageDetectionMode, 4, Auto, Detect, DetectFast, DoNotDetect);
VOBJ_ENUM(THandwritingRecognizer, 3, Auto, Legacy, Modern);
VOBJ_ENUM(TUserPatternMode, 3, DontUseUserPattern, ReadWithTraining, ReadWithUserPattern);
VOBJ_ENUM(TCaseRecognitionMode, 3, AutoCase, SmallCase, CapitalCase);
VOBJ_ENUM(TFieldMarkingType, 8, SimpleText, UnderlinedText, TextInFrame, GrayBoxes, CharBoxSeries, SimpleComb,
          CombInFrame, PartitionedFrame);
VOBJ_ENUM(TSuspiciousHighlightLevel, 4, None, Scanty, Standard, Thorough);
/// What is reset and stored selectively. "General" holds the switches and whatever has no part of its own.
VOBJ_ENUM(TOcrOptionsPart, 9, Language, TextTypes, SuspiciousHighlightLevel, PatternName, PatternMode, General,
          SpeedQualityMode, LanguageDetectionMode, RecognizerParamsScript);
using COcrOptionsParts = VObj::CEnumSet<TOcrOptionsPart>;

// Page analysis

VOBJ_ENUM(TPageAnalysisOptions, 29, DetectBarcodes, DetectTables, DetectPictures, DoublePageModel, SingleLineTables,
          SplitTablesBySeparators, SingleColumn, FindHandwrittenTexts = 8, DetectCellsInversion = 11,
          DetectCellsOrientation, AggressiveTableDetection, ProhibitShadowModel, ProhibitSolidLayerDetection,
          ProhibitSeparatorDetection, DetectText, SavePageObjects, ShouldSkipAnalysisMainProcess, DetectCheckmarks,
          DetectSeals, RecognizeBarcodes, DetectPageRegion, AnalyzePageWithExtraTables, ExtractUncoveredXText,
          DetectTextOnPictures, DetectTextOnPicures = 26, EnableTableLogicalSegmentation,
          FavorFinancialReportsTableStructure);
VOBJ_ENUM(TAnalysisMode, 3, Default, TextOnly, TextExtraction);
VOBJ_ENUM(TSpeedQualityMode, 2, Fast, Accurate);
VOBJ_ENUM(TTableAnalysisMode, 2, Accurate = 1, Normal = 0);
VOBJ_ENUM(TMixedDirectionTextMode, 3, General, CJKHorizontal, EuropeanBroadcastVerticalTexts);
VOBJ_ENUM(TPaperSizeDetectionMode, 2, Auto, CloseToImageSize);
VOBJ_ENUM(TOrientationDetectionOptions, 4, ProhibitClockwiseRotation, ProhibitCounterClockwiseRotation,
          ProhibitUpsideDownRotation, CorrectOrientationDetectTextReadingType);
enum class TOrientationDetectionMode : int32_t { Normal, Fast, Thorough };
VOBJ_ENUM_NAMES(TOrientationDetectionMode, 3, "Normal, Fast, Thorough ");
VOBJ_ENUM(TOrientationCorrection, 4, NoCorrection, RotateClockwise, RotateUpsideDown, RotateCounterClockwise);
VOBJ_ENUM(TEmptyPageDetectionOptions, 5, CheckBarcodes, UseMaxBlackPercentage, UseMaxAlphabetLetters, UseMaxTextObjects,
          UseMargins);

// Objects extraction

VOBJ_ENUM(TObjectsExtractionOptions, 13, FastMode, AllowFastModeInCjk, ProhibitColorOrGrayImage,
          AggressiveTextExtraction, ProhibitDottedSeparators, ProhibitInvertedZonesExtraction, RemoveGarbage,
          ExtractPorousText, DetectMatrixPrinter, RemoveTexture, DetectTextOnPictures,
          ProhibitSwitchToFastModeInTextOnlyMode, Allow4DigitsHieroglyphs);
VOBJ_ENUM(TObjectsExtractionXInfoMode, 3, RasterAndXInfo, OnlyRasterInfo, OnlyXInfo);
VOBJ_ENUM(TExtractedObjectType, 15, HorzBlackSeparators, VertBlackSeparators, HorzWhiteSeparators, VertWhiteSeparators,
          HorzDottedSeparators, VertDottedSeparators, InvertedZones, HorzWordFragments, VertWordFragments, Anchors = 10,
          RasterComponents, RoundCheckmarks, SquareCheckmarks, Faces);
VOBJ_ENUM(TTextGraphicsType, 16, Latin, Cyrillic, Greek, Armenian, Japanese, Chinese, Korean, Thai, Hebrew, Arabic,
          Vietnamese, Georgian, Burmese, Bangla, Universal, Unknown);

// Layout and its blocks

VOBJ_ENUM(TBlockType, 13, Text, RasterPicture, VectorPicture, Table, Barcode, AutoAnalysis, Container, Checkmark,
          CheckmarkGroup, Separator, SeparatorGroup, HandwrittenZone, Custom);
VOBJ_ENUM(TLayoutOptions, 3, UseSynthesisBlockOrder, SaveUserBlocksOrder, TuneNullableBlockOptions);
VOBJ_ENUM(TTextBlockOptions, 5, FilterRecognizeLanguages = 2, ForceDetectInversion, ForceDetectOrientation);
VOBJ_ENUM(TAllowedParagraphType, 7, BodyText, Heading, Toc, Footnote, List, Caption, RunningTitle);
VOBJ_ENUM(TSkewCorrectionMode, 3, AccordingToPage, Always, Never);
VOBJ_ENUM(TBarcodeBlockOptions, 6, TreatLastSymbolAsChecksum, EncodeBinaryDataAsText = 2, UseFinderLaunchCriteria,
          EnableRoyalMailChecksumPrint, FastDetectionMode);
VOBJ_ENUM(TBarcodeType, 28, NotFound, Code39, Interleaved25, EAN13, Code128, EAN8, PDF417, Codabar, UPCE, Industrial25,
          IATA25, Matrix25, Code93, Postnet, UCC128, Patch, Aztec, DataMatrix, QRCode, UPCA, MaxiCode, Code32,
          FullAscii, Royal, KIX, Intelligent, AustraliaPost, JapanPost);
VOBJ_ENUM(TBarcodeOrientation, 5, Unknown, LeftToRight, DownToTop, RightToLeft, TopToDown);
VOBJ_ENUM(TBarcodeSupplementType, 3, NotFound, TwoDigit, FiveDigit);

// Synthesis and fonts

VOBJ_ENUM(TSynthesisOptions, 26, SpaceFormatted, FastMode, DetectPreciseTextAndBackgroundColor, DetectRunningTitles,
          DetectFootnotes, DetectTableOfContent, DetectLists, SingleDocumentMode, PdfEditorMode, DetectGarbageBlocks,
          DetectLogicalStructure, ClassifySeparators, DetectHeadlines, DetectOverflowingParagraphs, DetectColumns,
          DetectCaptions, DetectHyperlinks, DetectDocumentLinks, SaveMemory, SaveWordRecognitionVariantRects,
          UsePdfStandardFonts, UseDefaultColorDetectionPolicy, KeepPagesInMemory = 23,
          ReextractParagraphsOnDocumentLevel, KeepBlocksOrder);
VOBJ_ENUM(TBusinessCardSynthesisOptions, 1, SubstituteChineseDigits);
VOBJ_ENUM(TParagraphExtractionMode, 4, NormalExtraction, RoughExtraction, SingleLineParagraphsWithWordSeparationOnly,
          NlpNormalExtraction);
VOBJ_ENUM(TFontFormattingDetectionMode, 11, DetectBold, DetectItalic, DetectUnderlineStrikeout,
          DetectSubscriptsSuperscripts, DetectSerifs, DetectScaling, DetectSpacing, DetectSmallCaps, DetectDropCaps,
          DetectFontSize, DetectFontFamily);
VOBJ_ENUM(TFontDetectionMode, 5, Auto, None, Full, Fast, ExactPdf);
VOBJ_ENUM(TMonospaceDetectionMode, 4, Auto, NotMonospace, Monospace, Ignore);
VOBJ_ENUM(TFontsOptions, 3, UseSystemFonts, UseUserFolder, UseUserCacheOnlyFolder);
VOBJ_ENUM(TFontsOptionsFilter, 1, Enabled);
VOBJ_ENUM(TPredefinedFontFilter, 12, Arabic, Armenian, Chinese, European, Japanese, Hebrew, Korean, Thai, Default, Pdf,
          CustomFonts, AutoByLanguage);

// Image preprocessing

VOBJ_ENUM(TImagePreprocessOptions, 7, RasterizePdfWithoutAnnotations, CreatePreview, DetectImageType,
          ExtractPdfFontNames, ExtractPdfAttachments, RasterizeFreeTextAnnotations, IgnorePdfAuxData);
VOBJ_ENUM(TImagePreprocessOperations, 29, CorrectOrientation, CorrectInversion, SplitDualPage, CorrectPerspective,
          CorrectSkew, CorrectResolution, StretchLowResolution, CorrectColority, SplitSolitaire, BackgroundWhitening,
          CropByPageBorder, RemoveMotionBlur, ReduceIsoNoise, RemoveColorMarks, Despeckle, ShadowsHighlights,
          RemoveScannerShadow, StraightenLines, DetectBackgroundFillingColor, UseFastBinarization,
          ConvertToBlackAndWhite, ConvertToGray, Invert, OverrideResolution, SuggestPageSize, OverrideImageSize = 24,
          CorrectBrightnessContrast, MirrorImage, RotateImage, CorrectOrientationByExif);
VOBJ_ENUM(TImageContentType, 12, Unknown, Receipt, BusinessCard, Document, Book, Id, Passport, DiscountCard, BankCard,
          NotDocument, PassportPage, TechnicalDrawing);
VOBJ_ENUM(TImageContentForm, 6, Unknown, Photo, Scan, ScreenShot, Synthetic, ImageWithText);
VOBJ_ENUM(TImageBinarizationOptions, 1, FastBinarization);
VOBJ_ENUM(TImageCorrectResolutionOptions, 3, UseCnnTextDetector, UseClassicObjectExtractor, AssumeCommonDocumentSize);
VOBJ_ENUM(TImageOrientationDetectionOptions, 0);
VOBJ_ENUM(TImagePreprocessColorName, 7, Red, Orange, Yellow, Green, LightBlue, Blue, Purple);
VOBJ_ENUM(TSkewSearchMode, 8, ByBlackSquaresHorizontally, ByBlackSquaresVertically, ByHorizontalSeparators,
          ByVerticalSeparators, ByHorizontalText, ByVerticalText, ByFFT, Precise);
VOBJ_ENUM(TStraightenLinesMode, 1, Fast);
VOBJ_ENUM(TRotationType, 5, Unknown, NoRotation, Clockwise, CounterClockwise, UpsideDown);
VOBJ_ENUM(TMirrorImageType, 2, Horizontal, Vertical);

}  // namespace Kavari
