#include "Options/OcrOptions.h"

#include "Document/Read/RecognizerSessionHolder.h"
#include "OptionKernel/DebugOption/DebugOptionParser.h"
#include "Options/DocumentOptions.h"
#include "Options/OcrLanguage.h"
#include "Options/OldVersions/OldVersions.h"
#include "support/Damage.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <Kavari/IOcrOptionsChecker.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using testing::ElementsAre;
using Attributes = VObj::CEnumSet<TOcrOptions>;
using TextTypes = VObj::CEnumSet<TTextType>;
using ECombined = TCombinedLanguageDetectionMode;

constexpr auto LegacyHandwriting = static_cast<TTextType>(4);

class OcrOptions : public testing::Test {
protected:
    IOcrOptions& defaults = *Tests::ResetDefaultDocumentOptions().GetOcrOptions();
    const VObj::CPtr<COcrOptions> options = VObj::Make<COcrOptions>();

    /// Loads what the function writes.
    template <class Write>
    void Load(COcrOptionsParts parts, Write&& write) {
        VObj::CMemoryFile file(u"stored");
        VObj::CArchive writer(file, VObj::CArchive::EDirection::Storing);
        write(writer);
        writer.Close();
        file.Seek(0);
        VObj::CArchive reader(file, VObj::CArchive::EDirection::Loading);
        options->SerializeBinary(parts, reader);
        EXPECT_EQ(reader.Remaining(), 0);
    }
};

TEST_F(OcrOptions, FoldOldValuesWhenTheyAreSetOrLoaded) {
    const auto setAndLoad = [&](TextTypes types) {
        options->Reset();
        options->SetTextTypes(types);
        const std::pair result(options->GetTextTypes(), options->GetHandwritingRecognizer());
        options->Reset();
        Load({TOcrOptionsPart::TextTypes}, [&](VObj::CArchive& archive) {
            archive.SerializeVersion(10);
            archive.Store(types);
        });
        EXPECT_EQ(std::pair(options->GetTextTypes(), options->GetHandwritingRecognizer()), result);
        return result;
    };
    const TextTypes handwriting{TTextType::HandWritten};
    EXPECT_EQ(setAndLoad({LegacyHandwriting}), std::pair(handwriting, THandwritingRecognizer::Legacy));
    EXPECT_EQ(setAndLoad({LegacyHandwriting, TTextType::HandWritten}),
              std::pair(handwriting, THandwritingRecognizer::Auto));

    options->SetSpeedQualityMode(TOcrSpeedQualityMode::Balanced);
    EXPECT_EQ(options->GetSpeedQualityMode(), TOcrSpeedQualityMode::Normal);
    EXPECT_INTERNAL_ERROR(options->SetCellsCount(-2));
}

TEST_F(OcrOptions, SeeTheDetectionModeAsOneChoice) {
    for (const bool wasFast : {false, true}) {
        for (const ECombined mode :
             {ECombined::Auto, ECombined::Detect, ECombined::DetectFast, ECombined::DoNotDetect}) {
            options->SetAttributes(Attributes().Set(TOcrOptions::UseFastLanguageDetectionMode, wasFast));
            options->SetCombinedLanguageDetectionMode(mode);
            EXPECT_EQ(options->GetCombinedLanguageDetectionMode(), mode);
            EXPECT_EQ(options->GetAttributes().Has(TOcrOptions::UseFastLanguageDetectionMode),
                      mode != ECombined::Detect);
        }
    }
    EXPECT_INTERNAL_ERROR(options->SetCombinedLanguageDetectionMode(ECombined{4}));
}

TEST_F(OcrOptions, KeepTheirOwnLanguage) {
    CLanguageDatabaseOcrLanguage language({u"German"});
    options->SetLanguage(language);
    language.GetDictionariesRef() = {u"Chemistry"};
    EXPECT_THAT(options->GetLanguage().GetDictionaries(), ElementsAre());

    const CDebugOptionParser settings(*options, u"Ocr");
    EXPECT_THAT(settings.ApplyKeyValues({{u"Kavari.Ocr.Language.Names[Japanese,English]", u"true"}}), ElementsAre());
    EXPECT_THAT(options->GetLanguage().GetLanguageNames(), ElementsAre(u"Japanese", u"English", u"German"));
    EXPECT_THAT(settings.GetChangedKeyValues(),
                ElementsAre(CKeyValue{u"Kavari.Ocr.Language.Names[Japanese,German]", u"true"}));
}

TEST_F(OcrOptions, CopyAndStoreSingleParts) {
    defaults.SetCellsCount(5);
    defaults.SetPatternName(u"pattern");
    options->ResetToDefaultsEx({TOcrOptionsPart::PatternName});
    EXPECT_EQ(options->GetPatternName(), u"pattern");
    EXPECT_EQ(options->GetCellsCount(), -1);
    Load({TOcrOptionsPart::SuspiciousHighlightLevel, TOcrOptionsPart::PatternMode}, [](VObj::CArchive& archive) {
        archive.SerializeVersion(10);
        archive.Store(TSuspiciousHighlightLevel::Scanty);
        archive.Store(TUserPatternMode::ReadWithTraining);
    });
    EXPECT_EQ(options->GetSuspiciousHighlightLevel(), TSuspiciousHighlightLevel::Scanty);
    EXPECT_EQ(options->GetPatternMode(), TUserPatternMode::ReadWithTraining);
}

TEST_F(OcrOptions, RefuseStoredValuesThatNoSetterTakes) {
    const auto load = [&](TOcrOptionsPart part, int32_t value) {
        Load({part}, [&](VObj::CArchive& archive) {
            archive.SerializeVersion(10);
            archive.Store(value);
        });
    };
    EXPECT_RAISES(load(TOcrOptionsPart::LanguageDetectionMode, 2), VObj::ERR_BAD_ARCHIVE);
    EXPECT_RAISES(load(TOcrOptionsPart::SpeedQualityMode, 4), VObj::ERR_BAD_ARCHIVE);
    load(TOcrOptionsPart::SpeedQualityMode, 3);
    EXPECT_EQ(options->GetSpeedQualityMode(), TOcrSpeedQualityMode::Normal);
}

TEST_F(OcrOptions, TakeRecordsOfOlderVersions) {
    defaults.SetHandwritingRecognizer(THandwritingRecognizer::Legacy);
    const auto loadOld = [&](int32_t version, ECombined mode) {
        const COcrOptionsParts parts{TOcrOptionsPart::General, TOcrOptionsPart::LanguageDetectionMode};
        Load(parts, [&](VObj::CArchive& archive) {
            archive.SerializeVersion(version);
            archive.Store(VObj::CEnumSet<OldVersions::TOcrOptionsV7>{
                OldVersions::TOcrOptionsV7::OneLinePerBlock, OldVersions::TOcrOptionsV7::PreciseNormalizedWeights});
            archive.Store(TCaseRecognitionMode::SmallCase);
            archive.Store(TFieldMarkingType::SimpleComb);
            archive.Store(uint16_t{0x0407});
            archive.Store(int32_t{12});
            if (version >= 2) {
                archive.Store(THandwritingRecognizer::Modern);
            }
            archive.Store(mode);
        });
    };
    loadOld(1, ECombined::DetectFast);
    EXPECT_EQ(options->GetAttributes(),
              (Attributes{TOcrOptions::OneLinePerBlock, TOcrOptions::UseFastLanguageDetectionMode}));
    EXPECT_EQ(options->GetLanguageDetectionMode(), TOcrLanguageDetectionMode::Detect);
    EXPECT_EQ(options->GetHandwritingRecognizer(), THandwritingRecognizer::Legacy);
    loadOld(4, ECombined::Auto);
    EXPECT_EQ(options->GetAttributes(), Attributes{TOcrOptions::OneLinePerBlock});
    EXPECT_EQ(options->GetHandwritingRecognizer(), THandwritingRecognizer::Modern);

    Load({TOcrOptionsPart::TextTypes}, [](VObj::CArchive& archive) {
        archive.SerializeVersion(1);
        archive.Store(TextTypes{TTextType::Fax, LegacyHandwriting});
    });
    EXPECT_EQ(options->GetTextTypes(), (TextTypes{TTextType::Fax, TTextType::HandWritten}));
    EXPECT_EQ(options->GetHandwritingRecognizer(), THandwritingRecognizer::Legacy);
}

TEST_F(OcrOptions, TakeTextsOfOlderVersions) {
    defaults.SetAttributes({TOcrOptions::ProhibitItalic, TOcrOptions::UseFastLanguageDetectionMode});
    defaults.SetLanguageDetectionMode(TOcrLanguageDetectionMode::DoNotDetect);
    CNamedValue tree;
    tree.version = 4;
    CArchiveNode node = CArchiveNode::Loading(tree);
    options->Serialize(node);
    EXPECT_EQ(options->GetAttributes(), Attributes{TOcrOptions::ProhibitItalic}) << "an older default mode isn't fast";
    EXPECT_EQ(options->GetLanguageDetectionMode(), TOcrLanguageDetectionMode::DoNotDetect);

    tree.Add(u"attributes", VObj::CEnumSet<OldVersions::TOcrOptionsV7>{OldVersions::TOcrOptionsV7::OneWordPerLine});
    tree.Add(u"languageDetectionMode", ECombined::DetectFast);
    options->Serialize(node);
    EXPECT_EQ(options->GetAttributes(),
              (Attributes{TOcrOptions::OneWordPerLine, TOcrOptions::UseFastLanguageDetectionMode}));
    EXPECT_EQ(options->GetLanguageDetectionMode(), TOcrLanguageDetectionMode::Detect);
}

TEST_F(OcrOptions, AreCheckedForWhatDoesNotGoTogether) {
    const auto checker = VObj::CreateObject<IOcrOptionsChecker>(u"Kavari.OcrOptionsChecker");
    const auto errors = [&] {
        const bool isRight = checker->CheckOptions(*options);
        const uint32_t found = checker->GetErrors().GetWords().front();
        EXPECT_EQ(isRight, found == 0);
        return found;
    };
    EXPECT_EQ(errors(), 0u);
    options->SetPatternMode(TUserPatternMode::ReadWithTraining);
    EXPECT_EQ(errors(), 0x30u);
    options->SetAttributes({TOcrOptions::AlwaysTrustPdfText, TOcrOptions::IgnorePdfData});
    EXPECT_EQ(errors(), 0x6u);
    constexpr uint32_t markingErrors[] = {0x6, 0x6, 0x840, 0x6, 0x880, 0x900, 0xA00, 0xC00};
    for (int32_t marking = 0; marking < 8; ++marking) {
        options->SetFieldMarkingType(TFieldMarkingType{marking});
        EXPECT_EQ(errors(), markingErrors[marking]) << marking;
    }
    options->SetAttributes({TOcrOptions::OneLinePerBlock});
    options->SetPatternName(u"pattern");
    EXPECT_EQ(errors(), 0u);
}

TEST(RecognizerSessionParams, TellWhatASessionDependsOn) {
    const auto document = VObj::Make<CDocumentOptions>();
    const auto isChangedBy = [&](auto&& change) {
        const CRecognizerSessionParams before = GetRecognizerSessionParams(*document);
        change();
        return GetRecognizerSessionParams(*document) != before;
    };
    EXPECT_FALSE(isChangedBy([&] { document->SetRecognizerThreadsCount(2); }));
    EXPECT_TRUE(isChangedBy([&] { document->SetAttributes({TDocumentOptions::UseMultithreadRecognizer}); }));
    EXPECT_TRUE(isChangedBy([&] { document->SetRecognizerThreadsCount(4); }));
    EXPECT_FALSE(isChangedBy([] {}));
}

}  // namespace
}  // namespace Kavari
