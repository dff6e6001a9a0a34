/*
 * Compares the name tables of the option enumerations with counts, names and numbers written out
 * by hand. Each call of ExpectNames checks one enumeration through its EnumInfo: how many values
 * it has, how many names, and which name and number end the list. The short form serves lists in
 * which each value has one name, and hands over to the long one. Further tests fix single
 * spellings and the members of the shared sets, both by plain number, so that renumbering an
 * enumerator shows up as a failure.
 */
#include <Kavari/ExportEnums.h>
#include <Kavari/SharedSets.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

/// Stored files hold the numbers and users write the names, so none may ever move.
namespace Kavari {
namespace {

/// The count of values, the last name of the list with its value, and the count of names.
template <class T>
void ExpectNames(int values, VObj::CUnicodeStringView lastName, int lastValue, int names) {
    using Info = VObj::EnumInfo<T>;
    // Added to each message, since the checks stand on the same lines for all enumerations. It is
    // made UTF-8 because the message stream takes narrow text.
    const std::string type = VObj::ToUtf8(Info::TypeName);
    EXPECT_EQ(Info::Count, values) << type;
    // Stops here if the length is wrong, so that back() is not called on a list that is
    // unexpectedly empty. The assertion leaves just this function, and the test goes on with the
    // next enumeration.
    ASSERT_EQ(Info::Names.size(), static_cast<std::size_t>(names)) << type;
    // Without names there is no last entry to look at, and lastName and lastValue are ignored.
    if (names > 0) {
        // Checking the end of the list together with its length catches a name that was added or
        // taken out, wherever it stood.
        EXPECT_EQ(Info::Names.back().name, lastName) << type;
        EXPECT_EQ(static_cast<int>(Info::Names.back().value), lastValue) << type;
    }
}
/// Of an enumeration without gaps and second names.
template <class T>
void ExpectNames(int values, VObj::CUnicodeStringView lastName) {
    // Eight values are numbered 0 to 7 and have eight names, so the last number is one less than
    // the count.
    ExpectNames<T>(values, lastName, values - 1, values);
}

TEST(OptionNames, KeepTheirNumbers) {
    ExpectNames<TKavariOptions>(8, u"PdfProfileProhibited");
    ExpectNames<TMemoryConsumptionPolicy>(4, u"Extended");
    ExpectNames<TDocumentOptions>(2, u"UseMultithreadRecognizerStablePlanner");
    // Fifteen values share ten names, so at least five of them have none. The last name belongs to
    // 10, not to 14.
    ExpectNames<TDocumentDebugOptions>(15, u"DontUseCanSafelyCorrectIndentsInPdfEditMode", 10, 10);
    ExpectNames<TTextDocumentOptions>(7, u"CreateLexicalTokensByRecognizeWords");
    ExpectNames<TThreeStatePropertyValue>(3, u"No");
    // 33 values with 30 names: at least three numbers have no name, though the last one, 32, does.
    ExpectNames<TOcrOptions>(33, u"DisableSecondPassOverPage", 32, 30);
    ExpectNames<TTextType>(13, u"HandWritten", 12, 12);
    ExpectNames<TOcrSpeedQualityMode>(4, u"Balanced");
    ExpectNames<TOcrLanguageDetectionMode>(4, u"DoNotDetect", 3, 3);
    ExpectNames<THandwritingRecognizer>(3, u"Modern");
    ExpectNames<TUserPatternMode>(3, u"ReadWithUserPattern");
    ExpectNames<TCaseRecognitionMode>(3, u"CapitalCase");
    ExpectNames<TFieldMarkingType>(8, u"PartitionedFrame");
    ExpectNames<TSuspiciousHighlightLevel>(4, u"Thorough");
    ExpectNames<TPageAnalysisOptions>(29, u"FavorFinancialReportsTableStructure", 28, 27);
    ExpectNames<TAnalysisMode>(3, u"TextExtraction");
    ExpectNames<TSpeedQualityMode>(2, u"Accurate");
    // The last name belongs to number 0, so the list is not in the order of the numbers and the
    // short form would expect 1 here.
    ExpectNames<TTableAnalysisMode>(2, u"Normal", 0, 2);
    ExpectNames<TMixedDirectionTextMode>(3, u"EuropeanBroadcastVerticalTexts");
    ExpectNames<TPaperSizeDetectionMode>(2, u"CloseToImageSize");
    ExpectNames<TOrientationDetectionOptions>(4, u"CorrectOrientationDetectTextReadingType");
    // The space at the end is part of the name. KeepTheirSpellings asks for it again from the side
    // of the value.
    ExpectNames<TOrientationDetectionMode>(3, u"Thorough ");
    ExpectNames<TOrientationCorrection>(4, u"RotateCounterClockwise");
    ExpectNames<TEmptyPageDetectionOptions>(5, u"UseMargins");
    ExpectNames<TObjectsExtractionOptions>(13, u"Allow4DigitsHieroglyphs");
    ExpectNames<TObjectsExtractionXInfoMode>(3, u"OnlyXInfo");
    ExpectNames<TExtractedObjectType>(15, u"Faces", 14, 14);
    ExpectNames<TTextGraphicsType>(16, u"Unknown");
    ExpectNames<TBlockType>(13, u"Custom");
    ExpectNames<TLayoutOptions>(3, u"TuneNullableBlockOptions");
    // Five values but three names. The numbers without a name still count, or the last one could
    // not be 4.
    ExpectNames<TTextBlockOptions>(5, u"ForceDetectOrientation", 4, 3);
    ExpectNames<TAllowedParagraphType>(7, u"RunningTitle");
    ExpectNames<TSkewCorrectionMode>(3, u"Never");
    ExpectNames<TBarcodeBlockOptions>(6, u"FastDetectionMode", 5, 5);
    ExpectNames<TBarcodeType>(28, u"JapanPost");
    ExpectNames<TBarcodeOrientation>(5, u"TopToDown");
    ExpectNames<TBarcodeSupplementType>(3, u"FiveDigit");
    ExpectNames<TSynthesisOptions>(26, u"KeepBlocksOrder", 25, 25);
    ExpectNames<TBusinessCardSynthesisOptions>(1, u"SubstituteChineseDigits");
    ExpectNames<TParagraphExtractionMode>(4, u"NlpNormalExtraction");
    ExpectNames<TFontFormattingDetectionMode>(11, u"DetectFontFamily");
    ExpectNames<TFontDetectionMode>(5, u"ExactPdf");
    ExpectNames<TMonospaceDetectionMode>(4, u"Ignore");
    ExpectNames<TFontsOptions>(3, u"UseUserCacheOnlyFolder");
    ExpectNames<TFontsOptionsFilter>(1, u"Enabled");
    ExpectNames<TPredefinedFontFilter>(12, u"AutoByLanguage");
    ExpectNames<TImagePreprocessOptions>(7, u"IgnorePdfAuxData");
    // There are more names than values here, 30 for 29, so at least one number goes by more than
    // one name.
    ExpectNames<TImagePreprocessOperations>(29, u"CorrectOrientationByExif", 28, 30);
    ExpectNames<TImageContentType>(12, u"TechnicalDrawing");
    ExpectNames<TImageContentForm>(6, u"ImageWithText");
    ExpectNames<TImageBinarizationOptions>(1, u"FastBinarization");
    ExpectNames<TImageCorrectResolutionOptions>(3, u"AssumeCommonDocumentSize");
    ExpectNames<TImagePreprocessColorName>(7, u"Purple");
    ExpectNames<TSkewSearchMode>(8, u"Precise");
    ExpectNames<TStraightenLinesMode>(1, u"Fast");
    ExpectNames<TRotationType>(5, u"UpsideDown");
    ExpectNames<TMirrorImageType>(2, u"Vertical");
}

TEST(ExportOptionNames, KeepTheirNumbers) {
    ExpectNames<TExportOptions>(3, u"KeepPagesInMemory");
    ExpectNames<TExportPageOrientation>(4, u"MostFrequent");
    // An enumeration without values has no names either. The short form then passes -1 as the last
    // number, which is not compared.
    ExpectNames<TPaperSizeExportOptions>(0, u"");
    ExpectNames<TPaperSizeExportMode>(7, u"ShadowRect");
    ExpectNames<TBackgroundColorMode>(4, u"Color");
    ExpectNames<TFontMode>(3, u"Full");
    ExpectNames<TExportTextEncodingType>(4, u"Auto");
    ExpectNames<TDocumentMetadataWritingOptions>(7, u"DontWriteCustomDictionary");
    ExpectNames<TDocumentMetadataWriteDate>(4, u"DocumentMetadataOrCurrent");
    ExpectNames<TExportPictureOptions>(2, u"CommonJbigDictionary");
    ExpectNames<TColorPictureFormat>(8, u"JB2");
    ExpectNames<TGrayPictureFormat>(8, u"JB2");
    ExpectNames<TBlackAndWhitePictureFormat>(9, u"PackedMaskForDjvu");
    ExpectNames<TPictureColourControlType>(5, u"Auto");
    ExpectNames<TResolutionType>(4, u"Proportional");
    // One more value than names, while the last name has the highest number, 39. The value without
    // a name thus lies further down.
    ExpectNames<TPdfExportOptions>(40, u"RecreateImageWithoutForbiddenPreprocessings", 39, 39);
    ExpectNames<TPdfExportMode>(4, u"ImageOnly");
    ExpectNames<TPdfExportProfile>(4, u"MaxSpeed");
    // Four names for three values. The last name stands for 0, but KeepTheirSpellings shows that 0
    // is written out under a different name, so this one serves for reading.
    ExpectNames<TPdfExportFontMode>(3, u"UseZantorPredefinedFonts", 0, 4);
    ExpectNames<TPdfExportOutlineCreationMode>(6, u"WriteSourcePdfFileOutline");
    ExpectNames<TPdfExportPdfVersion>(7, u"Ver20");
    ExpectNames<TPdfExportPdfAVersion>(11, u"Ver4f");
    ExpectNames<TPdfExportTimeZone>(4, u"Source");
    ExpectNames<TInvisibleTextMode>(3, u"Enabled");
    ExpectNames<TPdfSecuritySettingsAttribute>(0, u"");
    ExpectNames<TPdfEncryptionType>(6, u"OtherAsInFile");
    ExpectNames<TPdfEncryptionScope>(2, u"AllExceptMetaData");
    ExpectNames<TPdfPrintSecurity>(3, u"HighResolution");
    ExpectNames<TPdfExportPictureOptions>(3, u"FindAndFilterTypographicRaster");
    ExpectNames<TPdfPictureResolutionOptions>(0, u"");
    ExpectNames<TPdfExportMrcMode>(3, u"Disable");
    ExpectNames<TPdfMrcExportOptions>(7, u"UpscaleAndSmoothingForTextMask");
    ExpectNames<TPdfMrcApplyStrategy>(2, u"Strict");
    // 26 values with 20 names leave at least six numbers without one, the largest difference in
    // these lists.
    ExpectNames<TRtfExportOptions>(26, u"WriteStyles", 25, 20);
    ExpectNames<TRtfExportPageFormat>(4, u"PlainText");
    ExpectNames<TFontFlagSaveMode>(3, u"Clear");
    ExpectNames<TExcelExportOptions>(12, u"WriteSharedStringTable");
    ExpectNames<TExcelFileFormat>(3, u"ExcelBoth");
    ExpectNames<TExcelExportPageFormat>(2, u"PlainText");
    ExpectNames<TExcelExportPageOrientation>(3, u"Auto");
    ExpectNames<TExcelRunningTitleMode>(3, u"None");
    ExpectNames<TXLSXLayoutRetentionMode>(3, u"ExactLines");
    // The short form also proves here that the 37 names end with number 36.
    ExpectNames<TXLSXPaperSize>(37, u"Autodetect");
    ExpectNames<TPptExportOptions>(7, u"ImageOnly");
    ExpectNames<THtmlExportOptions>(9, u"WriteNavigationReferences");
    ExpectNames<THtmlExportPageFormat>(4, u"ExactCopy");
    ExpectNames<THtmlExportPartitionMode>(4, u"Smart");
    ExpectNames<THtmlExportVersion>(3, u"Ver32");
    ExpectNames<THtmlExportFontSizeMode>(3, u"Auto");
    ExpectNames<TEbookExportOptions>(2, u"KeepPictures");
    ExpectNames<TEpubExportVersion>(2, u"Ver3");
    ExpectNames<TEpubExportBookLayoutMode>(2, u"Fixed");
    ExpectNames<TTextExportOptions>(8, u"WriteBomCharacter");
    ExpectNames<TTextExportFormat>(3, u"CsvTablesOnly");
    ExpectNames<TTextLayoutRetentionMode>(4, u"LogicalStructure");
    ExpectNames<TCsvExportOptions>(4, u"ForceSetCodePageId");
    ExpectNames<TXmlExportOptions>(15, u"KeepPictures");
    ExpectNames<TJsonExportOptions>(3, u"PrettyPrintFormatting");
    ExpectNames<TAltoExportOptions>(6, u"ShrinkNestedRects");
    ExpectNames<TAltoExportVersion>(7, u"Ver42");
    ExpectNames<TAltoExportCoordinatesParticularity>(4, u"Page");
    ExpectNames<TAltoMeasurementUnit>(3, u"Mm10");
    ExpectNames<TDjVuExportOptions>(0, u"");
    ExpectNames<TDjVuExportFileMode>(2, u"ImageOnly");
    ExpectNames<TDjVuExportMultiLayerMode>(4, u"Auto");
    ExpectNames<TDjVuExportCoordinatesParticularity>(4, u"Page");
    ExpectNames<TXpsExportOptions>(0, u"");
    ExpectNames<TXpsExportFileMode>(2, u"ImageOnly");
    ExpectNames<TJpegExportOptions>(0, u"");
}

// These names differ from the usual spelling or from their enumerator. They are kept letter by
// letter, since a corrected name would no longer match what users have written.
TEST(OptionNames, KeepTheirSpellings) {
    EXPECT_EQ(VObj::EnumValueToName(TOrientationDetectionMode::Thorough), u"Thorough ");
    // The value is given as a number, so the check holds whatever the enumerator is called in the
    // code.
    EXPECT_EQ(VObj::EnumValueToName(static_cast<THtmlExportFontSizeMode>(0)), u"Standart");
    EXPECT_EQ(VObj::EnumValueToName(static_cast<THtmlExportOptions>(7)), u"RestrtictedFontMode");
    // Goes the other way, from name to value. The name lacks a letter that the enumerator has, so
    // the two must not be made alike.
    EXPECT_EQ(VObj::EnumNameToValue<TPageAnalysisOptions>(u"DetectTextOnPicures"),
              TPageAnalysisOptions::DetectTextOnPictures);
    // As this enumeration has more names than values, the name written for a number can be a
    // matter of choice. For 24 it has to be this one.
    EXPECT_EQ(VObj::EnumValueToName(static_cast<TImagePreprocessOperations>(24)), u"SuggestPageSize");
    EXPECT_EQ(VObj::EnumValueToName(static_cast<TPdfExportFontMode>(0)), u"UseAdobeFontsIfNotPdfA");
}

template <class T>
std::vector<int> Numbers(const VObj::CEnumSet<T>& set) {
    // Plain numbers in the order of ForEach, which goes upwards. ElementsAre therefore needs
    // sorted lists below, and a failure prints numbers instead of enumerators.
    std::vector<int> numbers;
    set.ForEach([&](T member) { numbers.push_back(static_cast<int>(member)); });
    return numbers;
}

TEST(SharedSets, HaveTheirMembers) {
    using testing::ElementsAre;
    // Of the numbers 0 to 32 these are left out: 1, 2, 13, 17 and 21.
    EXPECT_THAT(Numbers(GetNullableOcrOptionsAttributes()),
                ElementsAre(0, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 14, 15, 16, 18, 19, 20, 22, 23, 24, 25, 26, 27, 28, 29,
                            30, 31, 32));
    // All from 0 to 12 except 10.
    EXPECT_THAT(Numbers(GetNullableObjectsExtractionOptionsAttributes()),
                ElementsAre(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 12));
    EXPECT_THAT(Numbers(GetNullableTextBlockOptionsAttributes()), ElementsAre(2, 3, 4));
    EXPECT_THAT(Numbers(GetNullableBarcodeBlockOptionsAttributes()), ElementsAre(0, 2, 4, 5));
    // Leaves out 6, 8 and 10 of the thirteen block types.
    EXPECT_THAT(Numbers(GetDefaultSignificantBlockTypes()), ElementsAre(0, 1, 2, 3, 4, 5, 7, 9, 11, 12));
    // All thirteen block types except 5.
    EXPECT_THAT(Numbers(GetBlockKindMaskWithoutContainer()), ElementsAre(0, 1, 2, 3, 4, 6, 7, 8, 9, 10, 11, 12));
    // Shares 13 to 17 with the next set. The two differ in the low numbers: 2 and 4 here, 1 there.
    EXPECT_THAT(Numbers(GetTextAndBarcodeSearchMask()), ElementsAre(2, 4, 13, 14, 15, 16, 17));
    EXPECT_THAT(Numbers(GetRasterPictureSearchMask()), ElementsAre(1, 13, 14, 15, 16, 17));
    // Number 10 is in this set and in the next one, which otherwise have no member in common.
    EXPECT_THAT(Numbers(GetDPDescendMask()), ElementsAre(10, 11, 12, 13));
    EXPECT_THAT(Numbers(GetDPSessionMask()), ElementsAre(0, 1, 2, 3, 4, 6, 7, 10));
    EXPECT_THAT(Numbers(GetCheckmarkExtractedObjectTypes()), ElementsAre(12, 13));
}

}  // namespace
}  // namespace Kavari
