#pragma once

#include <VObj/Base/Enum.h>

/// The enumerations of the export options. As with those for recognition (OptionEnums.h), names and
/// numbers stay as they are.
namespace Kavari {

// All formats

/// What a document is exported as. Several formats may share their options.
VOBJ_ENUM(TDocumentExportFormat, 18, Rtf_A, Rtf_B, Rtf_C, XL_A, XL_B, Pdf, Text, Csv, Html, Ppt, Xml, Rtf_D, Ebook,
          Epub, Djvu, Xps, Alto, Json);
VOBJ_ENUM(TExportOptions, 3, WriteToFilePdfImagesUsingExporter, ForbidSynthesisBeforeExport, KeepPagesInMemory);
VOBJ_ENUM(TExportPageOrientation, 4, Portrait, Landscape, Auto, MostFrequent);
VOBJ_ENUM(TPaperSizeExportOptions, 0);
VOBJ_ENUM(TPaperSizeExportMode, 7, ImageSize, UserDefined, SynthesisSize, AutoFlexible, AutoFixed, MaxImageSize,
          ShadowRect);
VOBJ_ENUM(TBackgroundColorMode, 4, DontSave, BlackWhite, ColorForInverted, Color);
VOBJ_ENUM(TFontMode, 3, Plain, Restricted, Full);
VOBJ_ENUM(TExportTextEncodingType, 4, Simple, Utf8, Utf16, Auto);
VOBJ_ENUM(TDocumentMetadataWritingOptions, 7, DontWriteAuthor, DontWriteCreator, DontWriteKeywords, DontWriteProducer,
          DontWriteSubject, DontWriteTitle, DontWriteCustomDictionary);
VOBJ_ENUM(TDocumentMetadataWriteDate, 4, DontWrite, Current, DocumentMetadata, DocumentMetadataOrCurrent);

// Pictures

VOBJ_ENUM(TExportPictureOptions, 2, AllowLossQuality, CommonJbigDictionary);
VOBJ_ENUM(TColorPictureFormat, 8, Jpeg, Png, Zip, LZW, Bmp, J2K, IW44, JB2);
VOBJ_ENUM(TGrayPictureFormat, 8, Jpeg, Png, Zip, LZW, Bmp, J2K, IW44, JB2);
VOBJ_ENUM(TBlackAndWhitePictureFormat, 9, Png, Bmp, CCITT4, JBIG2, JBIG2_Lossless, JB2, JB2_Lossless,
          UnpackedMaskForDjvu, PackedMaskForDjvu);
VOBJ_ENUM(TPictureColourControlType, 5, SaveColoration, ColorToGray, ColorToBwDither, ColorToBwBinary, Auto);
VOBJ_ENUM(TResolutionType, 4, Desired, Exact, Source, Proportional);

// PDF

VOBJ_ENUM(TPdfExportOptions, 40, ReplaceUncertainWordsWithImage, KeepTextAndBackgroundColor, WriteTaggedPdf,
          SetPageSizeByLayoutSize, EmbedFonts, SaveToPdfA, UseAutoPageSizeAndMargins = 7, KeepRunningTitles,
          HighlightHyperlinks, KeepPictures, OverloadProfileByPictureOptions, PrepareForInject, FormatTextRendering,
          UseUpscaleAndSmoothingForTextMaskMRC, DontExportLink, DontCreateLinearizedPDF, SaveToPdfUA, WriteXmpMetadata,
          WriteSourceAttachments, ZUGFeRDCompliance, SharpenImage, PictureInterpolation, CollectPdfExportData,
          ProhibitSpecialCasesForEmbedFonts, ProhibitKeepTextColorForImage, ProcessImageInExport, ProhibitUseScaling,
          ProhibitUseImageOnlyExporter, ProhibitAddPageSourceInfoInOutlineParams,
          ProhibitChangePictureFormatChooseScenario, UseDefaultQualityForPictureParams, SaveToPdfE, OptimizeForMerge,
          SavePageLabels, FitPageContentToFixedSize, UseKashidaAlign, ScalingForPreventingVirtualSpaces,
          OptionalContentGroups, RecreateImageWithoutForbiddenPreprocessings);
VOBJ_ENUM(TPdfExportMode, 4, TextAndPictures, TextOnImage, ImageOnText, ImageOnly);
VOBJ_ENUM(TPdfExportProfile, 4, BestQuality, CompactSize, Balanced, MaxSpeed);
VOBJ_ENUM(TPdfExportFontMode, 3, UseAdobeFontsIfNotPdfA, UseSystemFonts, UseAdobeFonts, UseZantorPredefinedFonts = 0);
VOBJ_ENUM(TPdfExportOutlineCreationMode, 6, NoOutline, UseHeadings, UseSourceFileNamesAndHeadings,
          UseSourceFileNamesAndPageNumbers, WriteExternalOutline, WriteSourcePdfFileOutline);
VOBJ_ENUM(TPdfExportPdfVersion, 7, Auto, Ver13, Ver14, Ver15, Ver16, Ver17, Ver20);
VOBJ_ENUM(TPdfExportPdfAVersion, 11, Ver1a, Ver1b, Ver2a, Ver2b, Ver2u, Ver3a, Ver3b, Ver3u, Ver4, Ver4e, Ver4f);
VOBJ_ENUM(TPdfExportTimeZone, 4, UTC, Local, Daylight, Source);
VOBJ_ENUM(TInvisibleTextMode, 3, Disabled, Auto, Enabled);
VOBJ_ENUM(TPdfSecuritySettingsAttribute, 0);
VOBJ_ENUM(TPdfEncryptionType, 6, None, RC40, AES128, AES256, RCArbitrary, OtherAsInFile);
VOBJ_ENUM(TPdfEncryptionScope, 2, AllContent, AllExceptMetaData);
VOBJ_ENUM(TPdfPrintSecurity, 3, Forbidden, LowResolution, HighResolution);
VOBJ_ENUM(TPdfExportPictureOptions, 3, NewImageProcessor, FilterBackgroundTextures, FindAndFilterTypographicRaster);
VOBJ_ENUM(TPdfPictureResolutionOptions, 0);
VOBJ_ENUM(TPdfExportMrcMode, 3, Auto, Always, Disable);
VOBJ_ENUM(TPdfMrcExportOptions, 7, KeepBackground, MonochromeText, MultipleColorMask, ProcessPicturesAsBackground,
          UseBWImageAsTextMask, AssignPdfLayersToMrcPlanes, UpscaleAndSmoothingForTextMask);
VOBJ_ENUM(TPdfMrcApplyStrategy, 2, Auto, Strict);

// Word processing

VOBJ_ENUM(TRtfExportOptions, 26, KeepLines, HighlightErrorsText = 2, HighlightErrorsBackground,
          KeepTextAndBackgroundColor, KeepRunningTitles = 8, HighlightHyperlinks = 10, KeepPictures,
          KeepLineNumbersEditableCopy, RemoveSoftHyphens, UseLogicalPageContentOrder, FilterSeparators = 16,
          UseDocumentStructure, KeepSeparators, KeepCharacterSpacing, UseCustomMargins, IncreasePaperSizeToFitContent,
          SaveFontAttributesInPlainText, ForceSetMinPaperSize, WordsAutoHyphenation, WriteStyles);
VOBJ_ENUM(TRtfExportPageFormat, 4, FormattedStream, Columns, PageLayout, PlainText);
VOBJ_ENUM(TFontFlagSaveMode, 3, Auto, Save, Clear);

// Spreadsheets

VOBJ_ENUM(TExcelExportOptions, 12, ConvertStringsToNumbers, TablesOnly, KeepRunningTitles, KeepPictures,
          WritePagesToWorksheets, KeepTextColor, CreateRtlSheets, RetainLayout, CreateCellForEveryLine, KeepLines,
          ReduceGrid, WriteSharedStringTable);
VOBJ_ENUM(TExcelFileFormat, 3, Excel95, Excel03, ExcelBoth);
VOBJ_ENUM(TExcelExportPageFormat, 2, FormattedText, PlainText);
VOBJ_ENUM(TExcelExportPageOrientation, 3, Portrait, Landscape, Auto);
VOBJ_ENUM(TExcelRunningTitleMode, 3, AsNative, AsText, None);
VOBJ_ENUM(TXLSXLayoutRetentionMode, 3, Default, ExactDocument, ExactLines);
VOBJ_ENUM(TXLSXPaperSize, 37, NotSpecified, Letter, Legal, Statement, Executive, A3, A4, A5, B4, B5, Folio, Quarto,
          TenToFourteen, ElevenToSeventeen, Envelope10, C, D, E, EnvelopeDL, EnvelopeC5, EnvelopeB5, EnvelopeMonarch,
          JapanesePostcard, NineToEleven, TenToEleven, LetterExtra, LegalExtra, TabloidExtra, A4Extra, SuperA, SuperB,
          A4Plus, A3Extra, A5Extra, ISOB5, A2, Autodetect);

// Presentations

VOBJ_ENUM(TPptExportOptions, 7, KeepLines, WrapTextInBlock, KeepRunningTitles, KeepPictures, KeepTextColor,
          UsePageStructure, ImageOnly);

// HTML and e-books

VOBJ_ENUM(THtmlExportOptions, 9, KeepLines, KeepTextAndBackgroundColor, KeepRunningTitles, KeepPictures, AllowCss,
          UseDocumentStructure, SeparatePages, RestrtictedFontMode, WriteNavigationReferences);
VOBJ_ENUM(THtmlExportPageFormat, 4, PlainText, FormattedStream, PageLayout, ExactCopy);
VOBJ_ENUM(THtmlExportPartitionMode, 4, None, Heading1, Heading2, Smart);
VOBJ_ENUM(THtmlExportVersion, 3, Ver40, Ver50, Ver32);
VOBJ_ENUM(THtmlExportFontSizeMode, 3, Standart, Absolute, Auto);
VOBJ_ENUM(TEbookExportOptions, 2, TreatFirstPageAsCover, KeepPictures);
VOBJ_ENUM(TEpubExportVersion, 2, Ver201, Ver3);
VOBJ_ENUM(TEpubExportBookLayoutMode, 2, Reflowable, Fixed);

// Text, CSV, XML and JSON

VOBJ_ENUM(TTextExportOptions, 8, UsePageBreaks, AppendToEnd, InsertEmptyLineBetweenParagraphs, ExportParagraphAsOneLine,
          KeepRunningTitles, FormatVisually, ExactCopy, WriteBomCharacter);
VOBJ_ENUM(TTextExportFormat, 3, Text, CsvFullLayout, CsvTablesOnly);
VOBJ_ENUM(TTextLayoutRetentionMode, 4, Default, DoNotSave, ExactCopy, LogicalStructure);
VOBJ_ENUM(TCsvExportOptions, 4, UsePageBreaks, AppendToEnd, TablesOnly, ForceSetCodePageId);
VOBJ_ENUM(TXmlExportOptions, 15, WriteCharAttributes, WriteExtendedCharAttributes, WriteOriginalImageCoordinates,
          WriteCharacterFormatting, WriteLogicalStructure, WriteWordRecognitionVariants, WriteCharRecognitionVariants,
          WriteAsciiCharAttributes, DontWriteBlocksCoordinates, WriteNameOfBlock, WriteOneCharForTab, WriteFontStyles,
          WriteParagraphStyles, WritePagesByElements, KeepPictures);
VOBJ_ENUM(TJsonExportOptions, 3, WriteOriginalImageCoordinates, WriteSymbolFormatting, PrettyPrintFormatting);

// ALTO

VOBJ_ENUM(TAltoExportOptions, 6, WriteOriginalImageCoordinates, RetainParagraphProperties, AllowNonrectangularPolygons,
          WriteWordConfidence, UseRendering, ShrinkNestedRects);
VOBJ_ENUM(TAltoExportVersion, 7, Ver20, Ver21, Ver30, Ver31, Ver40, Ver41, Ver42);
VOBJ_ENUM(TAltoExportCoordinatesParticularity, 4, Lines, Words, Chars, Page);
VOBJ_ENUM(TAltoMeasurementUnit, 3, Pixel, Inch1200, Mm10);

// DjVu, XPS and JPEG

VOBJ_ENUM(TDjVuExportOptions, 0);
VOBJ_ENUM(TDjVuExportFileMode, 2, ImageOnText, ImageOnly);
VOBJ_ENUM(TDjVuExportMultiLayerMode, 4, None, TwoLayers, ThreeLayers, Auto);
VOBJ_ENUM(TDjVuExportCoordinatesParticularity, 4, Lines, Words, Chars, Page);
VOBJ_ENUM(TXpsExportOptions, 0);
VOBJ_ENUM(TXpsExportFileMode, 2, ImageOnText, ImageOnly);
VOBJ_ENUM(TJpegExportOptions, 0);

}  // namespace Kavari
