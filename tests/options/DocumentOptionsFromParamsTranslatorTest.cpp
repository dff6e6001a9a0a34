/*
 * Checks that document options can be rebuilt from the parameters they were translated to.
 * Translate turns options into four groups of parameters, TranslateBack makes options from such
 * parameters and a base, and CRandomOptions supplies varied input. The main test goes from options
 * to parameters, back to options and to parameters again, then compares the two sets of
 * parameters. The other tests cover missing parameters and values that the forward translation
 * never gives.
 */
#include "Options/OcrLanguage.h"
#include "Options/Translators/BlockOptionsTranslators.h"
#include "Options/Translators/DPToEngineDocumentOptionsTranslator.h"
#include "Options/Translators/ObjectsExtractionOptionsTranslator.h"
#include "Options/Translators/OcrOptionsTranslator.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <Kavari/IObjectsExtractionOptions.h>

#include <VObj/Modules/ClassRegistry.h>

#include <random>

namespace Kavari {
namespace {

/// The parameters that a document's options come to.
struct CAllParams {
    Recognizer::CRecognizerParams recognizer;
    Lorvane::CObjectsExtractionParams extraction;
    Barcodes::CBarcodeParameters barcodes;
    DocumentProcessing::CTextBlockParams textBlock;

    // Compares all four groups, so a difference in any of them fails the round trip.
    friend bool operator==(const CAllParams&, const CAllParams&) = default;
};

CAllParams Translate(const VObj::CPtr<IDocumentOptions>& options) {
    CAllParams params;
    // Has to come before the extraction parameters, which are made from these.
    params.recognizer = COcrOptionsTranslator(options).CreateRecognizerParams(true);
    const auto debugOptions = VObj::CreateObject<IDocumentDebugOptions>(u"Kavari.DocumentDebugOptions");
    params.extraction =
        CObjectsExtractionOptionsTranslator(options, debugOptions).CreateObjectsExtraction(true, params.recognizer, {});
    params.barcodes = CBarcodeBlockOptionsTranslator(*options->GetBarcodeBlockOptions()).CreateBarcodeParameters();
    // The block's own options are left as they were created, so that the document's options are
    // what is translated.
    const auto own = VObj::CreateObject<INullableTextBlockOptions>(u"Kavari.NullableTextBlockOptions");
    const auto block = VObj::CreateObject<DocumentProcessing::ITextBlock>(u"DocumentProcessing.TextBlock");
    // The block gets a fixed inversion, turn and direction before the options are applied. Only
    // its text parameters are kept.
    block->graphic = {.inversion = 0, .turn = DocumentProcessing::ETurn::None};
    block->direction = 0;
    CTextBlockOptionsTranslator(*options, *own).ApplyToTextBlock(*block, false);
    params.textBlock = block->textParams;
    return params;
}

VObj::CPtr<IDocumentOptions> TranslateBack(const VObj::CPtr<IDocumentOptions>& base, const CAllParams& params) {
    CDPToEngineDocumentOptionsTranslator translator;
    // The base supplies whatever the parameters cannot express.
    translator.base = base;
    translator.recognizerParams = VObj::Make<Recognizer::IRecognizerParams>(params.recognizer);
    translator.objectsExtractionParams = VObj::Make<Lorvane::IObjectsExtractionParams>(params.extraction);
    translator.barcodeParams = VObj::Make<Barcodes::IBarcodeParameters>(params.barcodes);
    translator.textBlockParams = VObj::Make<DocumentProcessing::ITextBlockParams>(params.textBlock);
    return translator.CreateDocumentOptions();
}

// Draws option values from a generator with a fixed seed, so a failing round can be repeated.
class CRandomOptions {
public:
    template <VObj::NamedEnum T>
    T Value() {
        // Picks among the named values, so it never gives a number that has no name.
        const auto& names = VObj::EnumInfo<T>::Names;
        return names[Below(names.size())].value;
    }
    template <VObj::NamedEnum T>
    VObj::CEnumSet<T> Set() {
        VObj::CEnumSet<T> set;
        for (const auto& name : VObj::EnumInfo<T>::Names) {
            // Every named value is in the set or not with about equal chance; empty and full sets
            // are possible.
            set.Set(name.value, Below(2) == 1);
        }
        return set;
    }
    // Gives 0 to count - 1. The count must not be 0, as it is the divisor.
    std::size_t Below(std::size_t count) { return random() % count; }

    // Sets the same properties at every call, so a document can be filled again without traces of
    // the round before.
    void Fill(IDocumentOptions& document) {
        IOcrOptions& ocr = *document.GetOcrOptions();
        ocr.SetAttributes(Set<TOcrOptions>());
        ocr.SetTextTypes(Set<TTextType>());
        ocr.SetSuspiciousHighlightLevel(Value<TSuspiciousHighlightLevel>());
        ocr.SetCaseRecognitionMode(Value<TCaseRecognitionMode>());
        ocr.SetFieldMarkingType(Value<TFieldMarkingType>());
        ocr.SetPatternName(Below(3) == 0 ? u"" : u"/a/b.ptn");
        ocr.SetPatternMode(Value<TUserPatternMode>());
        ocr.SetWritingStyle(static_cast<uint16_t>(Below(0xFFFF)));
        // Gives -1 to 7. The cast comes before the subtraction because 0 - 1 would wrap around in
        // the unsigned type.
        ocr.SetCellsCount(static_cast<int32_t>(Below(9)) - 1);
        ocr.SetSpeedQualityMode(Value<TOcrSpeedQualityMode>());
        ocr.SetLanguageDetectionMode(Value<TOcrLanguageDetectionMode>());
        ocr.SetHandwritingRecognizer(Value<THandwritingRecognizer>());
        IOcrLanguage::Names names{u"English", u"German", u"OldEnglish", u"Russian", u"Thai"};
        // Keeps the first one to five names, so the language is never empty and English is always
        // in it.
        names.resize(1 + Below(names.size()));
        ocr.SetLanguage(*VObj::Make<CLanguageDatabaseOcrLanguage>(names));

        IObjectsExtractionOptions& extraction = *document.GetObjectsExtractionOptions();
        extraction.SetAttributes(Set<TObjectsExtractionOptions>());
        extraction.SetTextGraphicsType(Value<TTextGraphicsType>());
        extraction.SetXInfoMode(Value<TObjectsExtractionXInfoMode>());

        IBarcodeBlockOptions& barcodes = *document.GetBarcodeBlockOptions();
        barcodes.SetAttributes(Set<TBarcodeBlockOptions>());
        barcodes.SetAllowedOrientation(Set<TBarcodeOrientation>());
        barcodes.SetAllowedTypes(Set<TBarcodeType>());
        barcodes.SetAllowedSupplementTypes(Set<TBarcodeSupplementType>());

        document.GetTextBlockOptions()->SetAttributes(Set<TTextBlockOptions>());
        document.GetTextBlockOptions()->SetSkewCorrectionMode(Value<TSkewCorrectionMode>());
    }

private:
    std::minstd_rand random{1};
};

class DocumentOptionsFromParams : public testing::Test {
protected:
    // Runs before the tests but after the document member below has been created.
    DocumentOptionsFromParams() { Tests::ResetDefaultDocumentOptions(); }

    const VObj::CPtr<IDocumentOptions> document = VObj::CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
};

TEST_F(DocumentOptionsFromParams, MeanTheSameAsTheOptionsBefore) {
    CRandomOptions random;
    for (int i = 0; i < 60; ++i) {
        random.Fill(*document);
        const CAllParams params = Translate(document);
        // The parameters are compared and not the options, as different options may mean the same.
        // The document is also the base, so what the parameters don't tell is taken from it.
        EXPECT_EQ(Translate(TranslateBack(document, params)), params) << "options " << i;
    }
}

TEST_F(DocumentOptionsFromParams, AreTheBaseUnlessThereAreParams) {
    CDPToEngineDocumentOptionsTranslator translator;
    // Options are created even without a base.
    EXPECT_TRUE(translator.CreateDocumentOptions());
    translator.base = document;
    // With a base and no parameters the very same object comes back, not a copy.
    EXPECT_EQ(translator.CreateDocumentOptions(), document);

    translator.textBlockParams = VObj::Make<DocumentProcessing::ITextBlockParams>();
    // One group of parameters is enough to get a new object. The change shows in that object only,
    // and the base keeps AccordingToPage.
    translator.textBlockParams->values.skewCorrection = TSkewCorrectionMode::Always;
    const auto options = translator.CreateDocumentOptions();
    EXPECT_NE(options, document);
    EXPECT_EQ(options->GetTextBlockOptions()->GetSkewCorrectionMode(), TSkewCorrectionMode::Always);
    EXPECT_EQ(document->GetTextBlockOptions()->GetSkewCorrectionMode(), TSkewCorrectionMode::AccordingToPage);
    // Without recognizer parameters the recognition options equal those of the base.
    EXPECT_TRUE(options->GetOcrOptions()->IsEqual(*document->GetOcrOptions()));
}

TEST_F(DocumentOptionsFromParams, KnowValuesThatOptionsNeverGive) {
    using EKind = Barcodes::TBarcodeKind;
    CDPToEngineDocumentOptionsTranslator translator;
    translator.base = document;
    translator.barcodeParams = VObj::Make<Barcodes::IBarcodeParameters>();
    // One list of kinds is split in two: EAN13 goes to the allowed types and TwoDigitSupplement to
    // the supplement types. The kind 60 has no counterpart and is left out.
    translator.barcodeParams->values.kinds = {EKind::EAN13, static_cast<EKind>(60), EKind::TwoDigitSupplement};
    translator.recognizerParams = VObj::Make<Recognizer::IRecognizerParams>();
    auto& recognizer = translator.recognizerParams->values;
    // The flag 0 is skipped like the unknown kind; the other one becomes an attribute.
    recognizer.flags = {static_cast<Recognizer::TRecognizerFlag>(0), Recognizer::TRecognizerFlag::OneWordPerLine};
    recognizer.speed = Recognizer::TRecognizerSpeed::Middle;
    // The translator shares this document, so the change reaches it although the base was set
    // earlier. The attribute must survive next to the one that the flags add.
    document->GetOcrOptions()->SetAttributes({TOcrOptions::ProhibitItalic});
    const auto options = translator.CreateDocumentOptions();
    EXPECT_EQ(options->GetBarcodeBlockOptions()->GetAllowedTypes(), VObj::CEnumSet{TBarcodeType::EAN13});
    EXPECT_EQ(options->GetBarcodeBlockOptions()->GetAllowedSupplementTypes(),
              VObj::CEnumSet{TBarcodeSupplementType::TwoDigit});
    EXPECT_EQ(options->GetOcrOptions()->GetAttributes(),
              (VObj::CEnumSet{TOcrOptions::ProhibitItalic, TOcrOptions::OneWordPerLine}));
    // Middle has no option of its own name and is taken as Normal.
    EXPECT_EQ(options->GetOcrOptions()->GetSpeedQualityMode(), TOcrSpeedQualityMode::Normal);

    // The reference leads into the translator's parameters, so the next call sees the new speed.
    // An unknown speed is an internal error, unlike an unknown kind or flag.
    recognizer.speed = static_cast<Recognizer::TRecognizerSpeed>(50);
    EXPECT_INTERNAL_ERROR(translator.CreateDocumentOptions());
}

}  // namespace
}  // namespace Kavari
