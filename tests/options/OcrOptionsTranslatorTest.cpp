#include "Options/Translators/OcrOptionsTranslator.h"

#include "Options/OcrLanguage.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/Warnings.h"

#include <Kavari/IDebugOptions.h>
#include <Kavari/ISarnParamsCreator.h>
#include <Kavari/IUserDictionaries.h>
#include <Kavari/IUserPatterns.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using EFlag = Recognizer::TRecognizerFlag;
using EType = Recognizer::TRecognizerTextType;
using Names = IOcrLanguage::Names;
using testing::Contains;
using testing::ElementsAre;
using testing::Field;
using testing::HasSubstr;
using testing::Not;

class OcrOptionsTranslator : public testing::Test {
protected:
    OcrOptionsTranslator() { Tests::ResetDefaultDocumentOptions(); }

    const VObj::CPtr<IDocumentOptions> document = VObj::CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    IOcrOptions& options = *document->GetOcrOptions();
    const VObj::CPtr<INullableOcrOptions> block = VObj::CreateObject<INullableOcrOptions>(u"Kavari.NullableOcrOptions");

    void SetLanguages(Names names) { options.SetLanguage(*VObj::Make<CLanguageDatabaseOcrLanguage>(std::move(names))); }
    void Switch(TOcrOptions attribute, bool isOn = true) {
        options.SetAttributes(options.GetAttributes().Set(attribute, isOn));
    }
    Recognizer::CRecognizerParams Translate(bool allowUseOnlyPdfText = true) const {
        return COcrOptionsTranslator(document).CreateRecognizerParams(allowUseOnlyPdfText);
    }
};

TEST_F(OcrOptionsTranslator, DetectsLanguagesWhereThereAreMany) {
    const Names three{u"English", u"French", u"German"};
    const Names four{u"English", u"French", u"German", u"Spanish"};
    using enum TOcrLanguageDetectionMode;
    const struct {
        const Names& names;
        TOcrLanguageDetectionMode mode;
        bool isDetected;
    } cases[] = {{three, Auto, false}, {four, Auto, true}, {three, Detect, true}, {four, DoNotDetect, false}};
    for (const auto& [names, mode, isDetected] : cases) {
        SetLanguages(names);
        options.SetLanguageDetectionMode(mode);
        for (const bool isFast : {false, true}) {
            Switch(TOcrOptions::UseFastLanguageDetectionMode, isFast);
            const auto flags = Translate().flags;
            EXPECT_EQ(flags.Has(EFlag::DetectLanguage), isDetected);
            EXPECT_EQ(flags.Has(EFlag::DetectLanguageFast), isDetected && isFast);
        }
    }
    const Names withReceipt{u"English", u"French", u"German", u"Receipt"};
    EXPECT_FALSE(NeedsAutoLanguageDetection(*VObj::Make<CLanguageDatabaseOcrLanguage>(withReceipt)));
}

TEST_F(OcrOptionsTranslator, GivesLanguagesTheUsersDictionaries) {
    const Tests::CTestFolder folder;
    Tests::WriteText(folder / u"words.txt", "Kavari\n");
    IUserDictionaries& dictionaries = *document->GetUserDictionaries();
    const auto name = dictionaries.CreateDictionary(u"own", folder / u"words.txt", 0x409);
    const auto language = VObj::Make<CLanguageDatabaseOcrLanguage>(Names{u"English"});
    language->GetDictionariesRef() = {name};
    options.SetLanguage(*language);
    const auto params = Translate();
    ASSERT_EQ(params.languages.size(), 1u);
    EXPECT_EQ(params.languages[0].name, u"English");
    const CLanguageDictionary own{TLanguageDictionaryKind::User, dictionaries.GetDictionaryPath(name), 100, true};
    EXPECT_EQ(params.languages[0].dictionaries.back(), own);
    EXPECT_EQ(params.languages[0].dictionaries.front().kind, TLanguageDictionaryKind::Standard);

    dictionaries.RemoveAll();
    const Tests::CWarnings warnings;
    EXPECT_THAT(Translate().languages[0].dictionaries, Not(Contains(own)));
    EXPECT_THAT(warnings.texts, ElementsAre(HasSubstr("own")));

    SetLanguages({u"NoSuchLanguage"});
    EXPECT_THROW(Translate(), VObj::CCheckException);
}

TEST_F(OcrOptionsTranslator, ReadsWithPatternsThatExist) {
    using enum TUserPatternMode;
    Switch(TOcrOptions::DoNotUseBuiltInPatterns);
    document->GetUserPatterns()->Add(u"mine");
    const VObj::CUnicodeString minePath = document->GetUserPatterns()->GetFilePath(u"mine");
    const struct {
        TUserPatternMode mode;
        const char16_t* name;
        VObj::CUnicodeString path;
        bool isTrained;
    } cases[] = {
        {ReadWithUserPattern, u"mine", minePath, false},
        {ReadWithUserPattern, u"/a/b.ptn", u"/a/b.ptn", false},
        {ReadWithTraining, u"mine", minePath, true},
        {ReadWithUserPattern, u"", u"", false},
        {ReadWithTraining, u"", u"", false},
        {DontUseUserPattern, u"mine", u"", false},
    };
    Recognizer::CRecognizerParams params;
    for (const auto& [mode, name, path, isTrained] : cases) {
        options.SetPatternMode(mode);
        options.SetPatternName(name);
        // What an earlier filling left must not stay.
        COcrOptionsTranslator(document).FillRecognizerParams(true, params);
        EXPECT_EQ(params, Translate());
        EXPECT_EQ(params.userPatternPath, path);
        EXPECT_EQ(params.flags.Has(EFlag::DoNotUseBuiltInPatterns), !path.empty());
        EXPECT_EQ(params.flags.Has(EFlag::TrainUserPattern), isTrained);
    }
}

TEST_F(OcrOptionsTranslator, MergesWhatABlockSets) {
    options.SetAttributes({TOcrOptions::ProhibitItalic, TOcrOptions::UseOnlyPdfText, TOcrOptions::AddGothicTextType});
    options.SetTextTypes({TTextType::Fax, TTextType::HandWritten});
    options.SetSpeedQualityMode(TOcrSpeedQualityMode::Fast);
    EXPECT_EQ(Translate().textTypes, (VObj::CEnumSet{EType::Fax, EType::HandWritten}));
    EXPECT_TRUE(Translate().flags.Has(EFlag::UseOnlyPdfText));
    EXPECT_FALSE(Translate(false).flags.Has(EFlag::UseOnlyPdfText));

    block->SetAttributes(COptionalEnumSet<TOcrOptions>()
                             .Specify(TOcrOptions::ProhibitItalic, false)
                             .Specify(TOcrOptions::OneLinePerBlock, true));
    block->SetFieldMarkingType(TFieldMarkingType::CombInFrame);
    block->SetLanguage(VObj::Make<CLanguageDatabaseOcrLanguage>(Names{u"OldEnglish"}).Get());
    const auto params = COcrOptionsTranslator(document, *block).CreateRecognizerParams(false);
    EXPECT_EQ(params.flags, VObj::CEnumSet{EFlag::OneLinePerBlock});
    EXPECT_EQ(params.fieldMarking, Recognizer::TRecognizerFieldMarking::CombInFrame);
    EXPECT_EQ(params.speed, Recognizer::TRecognizerSpeed::Fast);
    EXPECT_EQ(params.textTypes, (VObj::CEnumSet{EType::Fax, EType::HandWritten, EType::Gothic}));
    EXPECT_THAT(params.languages, ElementsAre(Field(&CRecognitionLanguage::name, u"OldEnglish")));
}

TEST_F(OcrOptionsTranslator, ObeysDebugOptionsAndScripts) {
    const auto debugOptions = VObj::CreateObject<IDebugOptions>(u"Kavari.DebugOptionsClass");
    debugOptions->SetForceTextType(static_cast<int32_t>(TTextType::Gothic));
    EXPECT_EQ(Translate().forcedTextType, EType::Gothic);
    debugOptions->SetForceTextType(4);
    EXPECT_INTERNAL_ERROR(Translate());
    debugOptions->SetForceTextType({});
    options.SetRecognizerParamsScript(u"speed = 1");
    EXPECT_THROW(Translate(), VObj::CCheckException);
}

TEST_F(OcrOptionsTranslator, ServesOtherModules) {
    options.SetCellsCount(7);
    const auto translator = VObj::CreateObject<IOptionsTranslator>(u"Kavari.OptionsTranslator");
    const auto params = translator->TranslateOptions(*document, true);
    EXPECT_EQ(params->values, Translate());
    EXPECT_EQ(VObj::GetObjectClassName(*params), u"RecognizerParams");
    EXPECT_EQ(
        VObj::CreateObject<ISarnParamsCreator>(u"Kavari.SarnParamsCreator")->CreateRecognizerParams(*document)->values,
        params->values);
    block->SetCellsCount(3);
    EXPECT_EQ(translator->TranslateOptionsFor(*block, *document, true)->values.cellsCount, 3);
}

}  // namespace
}  // namespace Kavari
