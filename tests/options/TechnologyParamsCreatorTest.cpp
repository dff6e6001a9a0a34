/*
 * Checks how document options, debug options and what a page says about itself become the
 * parameters of recognition, analysis, extraction, synthesis, barcodes and empty page detection.
 * Tests change the document or the fields of the fake page, then ask a creator made anew for the
 * question, so the latest state is what gets translated. The document is shared between fixture
 * and page, which is why an edit through one is seen through the other. Fonts and blocks are
 * checked on their own creator and translators, without the page.
 */
#include "Options/Translators/TechnologyParamsCreator.h"

#include "Library/KavariOptions.h"
#include "Options/Fonts/DefaultFonts.h"
#include "Options/OcrLanguage.h"
#include "Options/Translators/BlockOptionsTranslators.h"
#include "Options/Translators/RecognitionValues.h"
#include "Options/Translators/SynthesisOptionsTranslator.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <Kavari/IFontsOptions.h>
#include <Kavari/IObjectsExtractionOptions.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/ISynthesisOptions.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using Names = IOcrLanguage::Names;

// A page whose answers are plain fields for the tests to set. It also counts how often it is asked
// for its script, as ChoosesTheScript has to know whether the page was consulted at all.
class CPage final : public IPageForParams {
public:
    VObj::CPtr<IDocumentOptions> options;
    VObj::CPtr<IDocumentDebugOptions> debugOptions;
    bool hasAuxData = false;
    VObj::COptional<CImageContent> content;
    // Pixels and dots per inch. In points this is 2480 * 72 / 300 = 595.2 by 3508 * 72 / 300 =
    // 841.92, which KnowsThePage expects cut down to 595 by 841.
    CImageMeasures measures{{2480, 3508}, 300};
    TTextGraphicsType type = TTextGraphicsType::Cyrillic;
    // Mutable because the getter that counts is const.
    mutable int questions = 0;

    VObj::CPtr<IDocumentOptions> GetDocumentOptions() const override { return options; }
    VObj::CPtr<const IDocumentDebugOptions> GetDocumentDebugOptions() const override { return debugOptions; }
    bool HasAuxData() const override { return hasAuxData; }
    VObj::COptional<CImageContent> GetImageContent() const override { return content; }
    CImageMeasures GetImageMeasures() const override { return measures; }
    TTextGraphicsType GetTextGraphicsType() const override {
        ++questions;
        return type;
    }
};

class TechnologyParamsCreator : public testing::Test {
protected:
    TechnologyParamsCreator() {
        // The defaults come first, so nothing an earlier test did to them is still there when the
        // document is made. This is why the document is created in the body and not by an
        // initialiser.
        Tests::ResetDefaultDocumentOptions();
        page->options = document = VObj::CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
        page->debugOptions = debugOptions;
    }

    VObj::CPtr<IDocumentOptions> document;
    const VObj::CPtr<IDocumentDebugOptions> debugOptions =
        VObj::CreateObject<IDocumentDebugOptions>(u"Kavari.DocumentDebugOptions");
    const VObj::CPtr<CPage> page = VObj::Make<CPage>();

    CTechnologyParamsCreator ForPage() const { return CTechnologyParamsCreator(page); }
    CTechnologyParamsCreator ForNoPage() const { return {document, debugOptions}; }
    // Sets the attributes and the font mode anew on each call, while other synthesis options set
    // on the document stay from one call to the next.
    Synthesis::CSynthesisParams Synthesize(VObj::CEnumSet<TSynthesisOptions> attributes,
                                           TFontDetectionMode fonts = TFontDetectionMode::Auto) const {
        document->GetSynthesisOptions()->SetAttributes(attributes);
        document->GetSynthesisOptions()->SetFontDetectionMode(fonts);
        return ForPage().CreateSynthesisParams();
    }
};

TEST_F(TechnologyParamsCreator, KnowsThePage) {
    document->GetOcrOptions()->SetAttributes({TOcrOptions::UseOnlyPdfText});
    const auto usesOnlyPdfText = [](const CTechnologyParamsCreator& creator) {
        return creator.CreateOcrParams().flags.Has(Recognizer::TRecognizerFlag::UseOnlyPdfText);
    };
    // Without a page the option passes as it is. With one, it holds only if there is auxiliary
    // data and the content, where known, is no scan.
    EXPECT_TRUE(usesOnlyPdfText(ForNoPage()));
    EXPECT_FALSE(usesOnlyPdfText(ForPage()));
    page->hasAuxData = true;
    EXPECT_TRUE(usesOnlyPdfText(ForPage()));
    page->content = CImageContent{TImageContentType::Document, TImageContentForm::Scan};
    EXPECT_FALSE(usesOnlyPdfText(ForPage()));
    // The same page with text under its image keeps the PDF text usable, so it is the form that
    // decides here and not the presence of content.
    page->content->form = TImageContentForm::ImageWithText;
    EXPECT_TRUE(usesOnlyPdfText(ForPage()));

    EXPECT_EQ(ForNoPage().CreatePageAnalysisParams().pageSize, VObj::CSize{});
    EXPECT_EQ(ForPage().CreatePageAnalysisParams().pageSize, (VObj::CSize{595, 841}));
    // The page size is divided by the resolution, so zero is an error and not an empty size.
    page->measures.resolution = 0;
    EXPECT_INTERNAL_ERROR(ForPage().CreatePageAnalysisParams());
}

TEST_F(TechnologyParamsCreator, LooksForWhatIsWanted) {
    using enum TPageAnalysisOptions;
    IPageAnalysisOptions& options = *document->GetPageAnalysisOptions();
    // With separators and solid layers both prohibited, nothing is left for the layout analysis to
    // find, and barcodes alone do not switch it on. Prohibiting just separators, further down,
    // leaves it on.
    options.SetAttributes({DetectBarcodes, ProhibitSeparatorDetection, ProhibitSolidLayerDetection});
    EXPECT_TRUE(ForPage().CreateRecognitionParams().detectBarcodes);
    EXPECT_FALSE(ForPage().CreateRecognitionParams().analyzeLayout);
    const auto engineOptions = GetKavariOptions();
    const auto before = engineOptions->GetAttributes();
    // The engine's ban beats the document's wish for barcodes. It is added to the attributes
    // already there and taken back at once, because other tests share these options.
    engineOptions->SetAttributes(engineOptions->GetAttributes().Add(TKavariOptions::BarcodesProhibited));
    EXPECT_FALSE(ForPage().CreateRecognitionParams().detectBarcodes);
    engineOptions->SetAttributes(before);
    options.SetAttributes({ProhibitSeparatorDetection});
    EXPECT_TRUE(ForPage().CreateRecognitionParams().analyzeLayout);

    options.SetAttributes(
        {DoublePageModel, DetectSeals, FindHandwrittenTexts, DetectTables, FavorFinancialReportsTableStructure});
    // Fast mode turns off the double page model, seals and handwriting, although all three are
    // asked for. Tables stay on.
    options.SetSpeedQualityMode(TSpeedQualityMode::Fast);
    auto params = ForPage().CreatePageAnalysisParams();
    EXPECT_TRUE(params.suppressDoublePageModel && params.suppressPictures && !params.suppressTables);
    EXPECT_FALSE(params.detectSeals || params.findHandwrittenTexts);
    options.SetSpeedQualityMode(TSpeedQualityMode::Accurate);
    // With accurate analysis and text extraction, the three things refused above come back from
    // the same attributes.
    options.SetAnalysisMode(TAnalysisMode::TextExtraction);
    params = ForPage().CreatePageAnalysisParams();
    EXPECT_TRUE(!params.suppressDoublePageModel && params.detectSeals && params.findHandwrittenTexts);
    EXPECT_EQ(static_cast<int32_t>(params.mode), 5);
    // Bits 2 and 10 of the first word, 4 + 1024 = 1028.
    EXPECT_EQ(ForPage().CreateTableAnalysisParams().favoredStructures.GetWords().front(), 1u << 2 | 1u << 10);
}

TEST_F(TechnologyParamsCreator, ChoosesTheScript) {
    // Sets the languages, then follows the path of real use: the extraction gets the OCR
    // parameters made from the same document, and its script is turned back into the public type.
    const auto type = [&](const Names& languages) {
        document->GetOcrOptions()->SetLanguage(*VObj::Make<CLanguageDatabaseOcrLanguage>(languages));
        return ToTextGraphicsType(ForPage().CreateObjectsExtraction(ForPage().CreateOcrParams()).textGraphicsType);
    };
    EXPECT_EQ(type({u"English", u"French"}), TTextGraphicsType::Latin);
    // English and French share one script, so the answer is clear and the page is not asked.
    EXPECT_EQ(page->questions, 0);
    EXPECT_EQ(type({u"English", u"Russian"}), TTextGraphicsType::Cyrillic);
    // English and Russian leave two scripts, so the page decides. Greek belongs to neither
    // language and gives Unknown instead of being taken over.
    page->type = TTextGraphicsType::Greek;
    EXPECT_EQ(type({u"English", u"Russian"}), TTextGraphicsType::Unknown);
    EXPECT_EQ(page->questions, 2);
    // A script set in the options beats both the languages and the page, which still says Greek.
    document->GetObjectsExtractionOptions()->SetTextGraphicsType(TTextGraphicsType::Thai);
    EXPECT_EQ(type({u"English", u"Russian"}), TTextGraphicsType::Thai);
}

TEST_F(TechnologyParamsCreator, ExtractsFastAndFromPdfTextWhereThatIsFine) {
    using enum TObjectsExtractionXInfoMode;
    IObjectsExtractionOptions& options = *document->GetObjectsExtractionOptions();
    const auto extraction = [&] { return ForPage().CreateObjectsExtraction(ForPage().CreateOcrParams()); };
    options.SetXInfoMode(OnlyXInfo);
    options.SetAttributes({});
    // Without auxiliary data there is no text to rely on alone, so the raster is brought in
    // although the option says OnlyXInfo.
    EXPECT_EQ(extraction().xInfoMode, RasterAndXInfo);
    page->hasAuxData = true;
    EXPECT_EQ(extraction().xInfoMode, OnlyXInfo);
    // The debug option beats the data that is there and the mode that was asked for.
    debugOptions->SetAttributes({TDocumentDebugOptions::DontUsePDFAuxInfo});
    EXPECT_EQ(extraction().xInfoMode, OnlyRasterInfo);

    EXPECT_FALSE(extraction().fastMode);
    // Text-only analysis makes extraction fast by itself. The steps below add one condition at a
    // time: Japanese takes it away, AllowFastModeInCjk gives it back, and the prohibition wins
    // over both.
    document->GetPageAnalysisOptions()->SetAnalysisMode(TAnalysisMode::TextOnly);
    EXPECT_TRUE(extraction().fastMode);
    document->GetOcrOptions()->SetLanguage(*VObj::Make<CLanguageDatabaseOcrLanguage>(Names{u"Japanese"}));
    EXPECT_FALSE(extraction().fastMode);
    options.SetAttributes({TObjectsExtractionOptions::AllowFastModeInCjk});
    EXPECT_TRUE(extraction().fastMode);
    options.SetAttributes({TObjectsExtractionOptions::AllowFastModeInCjk,
                           TObjectsExtractionOptions::ProhibitSwitchToFastModeInTextOnlyMode});
    EXPECT_FALSE(extraction().fastMode);
}

TEST_F(TechnologyParamsCreator, LearnsNothingWhileAnalysing) {
    // Both the mode and a pattern name are set, and the first check makes sure that the training
    // flag is really on before its absence is tested.
    document->GetOcrOptions()->SetPatternMode(TUserPatternMode::ReadWithTraining);
    document->GetOcrOptions()->SetPatternName(u"/a/b.ptn");
    constexpr auto Training = Recognizer::TRecognizerFlag::TrainUserPattern;
    EXPECT_TRUE(ForPage().CreateOcrParams().flags.Has(Training));
    // Analysis takes the same recognizer settings but must drop the flag, or the user's pattern
    // would be trained on text read merely to find the layout.
    const auto params = ForPage().CreateAnalysisParams(VObj::CInterval{70, 600});
    EXPECT_FALSE(params.recognizer.flags.Has(Training));
    EXPECT_EQ(params.pageServices.resolutions, (VObj::CInterval{70, 600}));
}

TEST_F(TechnologyParamsCreator, TranslatesSynthesis) {
    using enum TSynthesisOptions;
    using EFlag = Synthesis::TSynthesisFlag;
    using Synthesis::TFontSearch;
    using Synthesis::TParagraphExtraction;
    auto params = Synthesize({SpaceFormatted, DetectLists});
    // Whole sets are compared, so a flag too many fails as well as one that is missing.
    EXPECT_EQ(params.flags, (VObj::CEnumSet{EFlag::SpaceFormatted, EFlag::DetectLists}));
    EXPECT_EQ(params.paragraphExtraction, TParagraphExtraction::SpaceFormatted);
    EXPECT_EQ(params.fontSearch, TFontSearch::None);

    params = Synthesize({PdfEditorMode, DetectLogicalStructure});
    // Editor mode wins over the logical structure asked for next to it: the result says
    // WithoutStructure.
    EXPECT_EQ(params.flags, (VObj::CEnumSet{EFlag::WithoutStructure, EFlag::PdfEditor, EFlag::CorrectIndents}));
    EXPECT_EQ(params.fontSearch, TFontSearch::ExactPdf);
    EXPECT_EQ(std::pair(params.settingA, params.settingB), std::pair(0, 4));

    document->GetSynthesisOptions()->SetFontFormattingDetectionMode(
        {TFontFormattingDetectionMode::DetectBold, TFontFormattingDetectionMode::DetectDropCaps});
    params = Synthesize({FastMode});
    EXPECT_EQ(params.fontSearch, TFontSearch::Fast);
    // Two kinds of formatting are asked for, but a single bit remains, 1 << 5 = 32.
    EXPECT_EQ(params.fontFormatting.GetWords().front(), 32u);
    // Fast search fills in for the automatic mode; a font mode chosen explicitly is kept.
    EXPECT_EQ(Synthesize({FastMode}, TFontDetectionMode::Full).fontSearch, TFontSearch::Full);

    EXPECT_TRUE(Synthesize({UseDefaultColorDetectionPolicy}).colors.empty());
    document->GetSynthesisOptions()->SetAllowGrayBackgroundColor(TThreeStatePropertyValue::Yes);
    document->GetSynthesisOptions()->SetDetectTextColor(TThreeStatePropertyValue::No);
    // An empty set of attributes means the default policy is off, so colours are listed. The two
    // settings above stay on the document and shape all three entries: the first field is false
    // and the fifth true throughout, while the others depend on the entry.
    const auto colors = Synthesize({}).colors;
    EXPECT_EQ(colors.at(0), (Synthesis::CColorDetection{false, false, false, false, true, false}));
    EXPECT_EQ(colors.at(1), (Synthesis::CColorDetection{false, true, false, true, true, true}));
    EXPECT_EQ(colors.at(2), (Synthesis::CColorDetection{false, true, true, true, true, true}));
}

TEST_F(TechnologyParamsCreator, PutsFontsTogether) {
    IFontsOptions& options = *document->GetFontsOptions();
    const auto fonts = [&](bool addPdfStandardFonts) {
        return CFontFactoryCreator(VObj::CPtr(&options), {}, {}).CreateSynthesisFontFactories(addPdfStandardFonts);
    };
    options.SetAttributes({TFontsOptions::UseSystemFonts});
    options.GetSystemFilter()->SetAttributes({TFontsOptionsFilter::Enabled});
    // A single source of fonts is used directly as the filtered factory and is not wrapped in a
    // composite.
    EXPECT_NE(VObj::As<Fonts::IFilteredFontFactory>(fonts(false)->documentFonts), nullptr);
    const auto only = fonts(false);
    // Both roles share one factory as long as nothing is added for PDF. Standard fonts make the
    // PDF side a composite.
    EXPECT_EQ(only->documentFonts, only->pdfFonts);
    const auto withStandard = fonts(true);
    EXPECT_NE(VObj::As<Fonts::ICompositFontFactory>(withStandard->pdfFonts), nullptr);
    options.SetAttributes({});
    EXPECT_NE(VObj::As<Fonts::ICompositFontFactory>(fonts(false)->documentFonts), nullptr);
}

/// Of the 54 families that are allowed, Debian has none.
TEST_F(TechnologyParamsCreator, FindsFontsWithDefaultOptions) {
    const CFontFactoryCreator creator(VObj::CPtr(document->GetFontsOptions()), {}, {});
    const auto fonts = creator.CreateSynthesisFontFactories(true);
    EXPECT_TRUE(fonts->documentFonts->FindFont(u"Times New Roman", {}));
    // U+0416 is a Cyrillic capital letter, so the fonts found must cover more than Latin.
    EXPECT_TRUE(fonts->documentFonts->FindFontFor(U'\u0416', {}));
    EXPECT_TRUE(fonts->pdfFonts->FindFont(u"Helvetica", {}));
    const auto filter = VObj::CreateObject<Fonts::IFilteredFontFactory>(u"FontSupport.FilteredFontFactory");
    for (const VObj::CUnicodeStringView name : GetDefaultFontNames()) {
        // The default names have to be in the form used for comparison already; a name that the
        // filter would change fails here.
        EXPECT_EQ(filter->GetComparedName(name), name);
    }
}

TEST_F(TechnologyParamsCreator, TranslatesBarcodes) {
    using EKind = Barcodes::TBarcodeKind;
    IBarcodeBlockOptions& options = *document->GetBarcodeBlockOptions();
    options.SetAllowedTypes({TBarcodeType::Code39, TBarcodeType::QRCode});
    options.SetAllowedSupplementTypes({TBarcodeSupplementType::TwoDigit});
    options.SetAllowedOrientation({TBarcodeOrientation::Unknown, TBarcodeOrientation::TopToDown});
    const auto params = ForPage().CreateBarcodeParams();
    // The supplement becomes one more kind beside the two barcode types, so one set carries both
    // options.
    EXPECT_EQ(params.kinds, (VObj::CEnumSet{EKind::Code39, EKind::QRCode, EKind::TwoDigitSupplement}));
    // Of the two orientations one direction is left, 1 << 3 = 8.
    EXPECT_EQ(params.directions.GetWords().front(), 8u);

    const auto block = VObj::CreateObject<INullableBarcodeBlockOptions>(u"Kavari.NullableBarcodeBlockOptions");
    // Starts with kinds of both sorts: 50 and NotFound, which the translator has to leave alone,
    // and EAN13, which it has to clear.
    Barcodes::CBarcodeParameters filled{.kinds = {static_cast<EKind>(50), EKind::NotFound, EKind::EAN13}};
    // The block's own type, Patch, replaces Code39 and QRCode of the document, while the
    // supplement still comes from there.
    CBarcodeBlockOptionsTranslator(options, *block, TBarcodeType::Patch).FillBarcodeParameters(filled);
    EXPECT_EQ(filled.kinds,
              (VObj::CEnumSet{EKind::Patch, static_cast<EKind>(50), EKind::TwoDigitSupplement, EKind::NotFound}));
}

TEST_F(TechnologyParamsCreator, LimitsEmptyPages) {
    IEmptyPageDetectionOptions& options = *document->GetEmptyPageDetectionOptions();
    options.SetAttributes({});
    const auto params = ForPage().CreateEmptyPageDetectionParams();
    // Without attributes the three limits are -1 and there are no margins. The OCR parameters are
    // the same ones that CreateOcrParams gives.
    EXPECT_EQ(params, (Lorvane::CEmptyPageDetectionParams{-1, -1, -1, {}, ForPage().CreateOcrParams()}));
    options.SetAttributes({TEmptyPageDetectionOptions::UseMargins, TEmptyPageDetectionOptions::UseMaxTextObjects});
    options.SetMaxTextObjects(12);
    options.SetLeftMargin(127);
    options.SetTopMargin(2);
    const auto limited = ForPage().CreateEmptyPageDetectionParams();
    EXPECT_EQ(limited.maxTextObjects, 12);
    // Margins go from millimetres to inches as exact fractions: 127 / 25.4 = 5 and 2 / 25.4 =
    // 10/127. Floating point would not compare equal here.
    EXPECT_EQ(limited.margins->left, VObj::rational(5));
    EXPECT_EQ(limited.margins->top, VObj::rational(10, 127));
}

TEST_F(TechnologyParamsCreator, FindsOutWhatIsUnknownOfATextBlock) {
    using DocumentProcessing::ETurn;
    const auto own = VObj::CreateObject<INullableTextBlockOptions>(u"Kavari.NullableTextBlockOptions");
    const auto block = VObj::CreateObject<DocumentProcessing::ITextBlock>(u"DocumentProcessing.TextBlock");
    const auto apply = [&](VObj::CEnumSet<TTextBlockOptions> attributes) {
        // The block is set to known values before each call, as applying the options overwrites
        // them.
        block->graphic = {.inversion = 1, .turn = ETurn::Clockwise};
        block->direction = 0;
        document->GetTextBlockOptions()->SetAttributes(attributes);
        CTextBlockOptionsTranslator(*document, *own).ApplyToTextBlock(*block, false);
        return block->textParams;
    };
    EXPECT_EQ(apply({}), DocumentProcessing::CTextBlockParams{});
    EXPECT_EQ(block->graphic.turn, ETurn::Clockwise);
    EXPECT_TRUE(apply({TTextBlockOptions::ForceDetectInversion}).detectInversion);
    // Forcing detection also forgets the known value: inversion goes from 1 to -1, and below the
    // turn goes from Clockwise to Unknown.
    EXPECT_EQ(block->graphic.inversion, -1);
    EXPECT_TRUE(apply({TTextBlockOptions::ForceDetectOrientation}).detectOrientation);
    EXPECT_EQ(block->graphic.turn, ETurn::Unknown);

    // Nothing is forced now. Inversion is made unknown here and the turn is still Unknown from the
    // last call, so both have to be detected.
    block->graphic.inversion = -1;
    own->SetAllowedParagraphTypes(VObj::CEnumSet{TAllowedParagraphType::Toc});
    document->GetTextBlockOptions()->SetAttributes({});
    CTextBlockOptionsTranslator(*document, *own).ApplyToTextBlock(*block, true);
    EXPECT_TRUE(block->textParams.detectInversion && block->textParams.detectOrientation);
    EXPECT_EQ(block->textParams.skewCorrection, TSkewCorrectionMode::Never);
    // The paragraph type comes from the block's own options and fills one bit, 1 << 2 = 4.
    EXPECT_EQ(block->paragraphTypes.GetWords().front(), 4u);
}

}  // namespace
}  // namespace Kavari
