#include "Document/Records/PageWarnings.h"
#include "Foundation/Messages.h"
#include "support/Bytes.h"
#include "support/Damage.h"
#include "support/Expect.h"

namespace Kavari {
namespace {

TEST(PageWarnings, TipsHaveTextsLevelsAndTypes) {
    constexpr uint32_t screenshot = 8;
    const CDocumentProcessingTip lowResolution{1, u"72", 0};
    EXPECT_EQ(lowResolution.GetMessageText(), MSG_KV_TIP_RESOLUTION_IS_TOO_LOW.SubstParam(u"72"));
    EXPECT_EQ(lowResolution.GetWarningType(), 3);
    const CDocumentProcessingTip lowScreenshot{1, u"72", screenshot};
    EXPECT_EQ(lowScreenshot.GetMessageText(), MSG_KV_TIP_RESOLUTION_IS_TOO_LOW_SCREENSHOT.UnicodeStr());
    EXPECT_EQ(lowScreenshot.GetWarningType(), 1);
    for (int32_t kind = 0; kind < 24; ++kind) {
        const bool isHint = kind == 0 || kind >= 22;
        EXPECT_EQ((CDocumentProcessingTip{kind, {}, 0}.GetLevel()), isHint ? 1 : 2);
    }
    EXPECT_INTERNAL_ERROR((CDocumentProcessingTip{24, {}, 0}.GetLevel()));
    EXPECT_INTERNAL_ERROR(CDocumentProcessingTip().GetMessageText());
}

TEST(PageWarnings, ThreeKinds) {
    const CBatchPageWarning tip(CDocumentProcessingTip{9, {}, 0});
    const CBatchPageWarning message(u"text");
    const CBatchPageWarning corrected;
    const auto describe = [](const CBatchPageWarning& warning) {
        return std::tuple(warning.GetType(), warning.GetSeverity(), warning.GetText());
    };
    EXPECT_EQ(describe(tip), std::tuple(2, 2, MSG_KV_TIP_PROBABLY_LANGUAGE_IS_INCORRECT.UnicodeStr()));
    EXPECT_EQ(describe(message), std::tuple(0, 2, u"text"));
    EXPECT_EQ(describe(corrected), std::tuple(8, 2, MSG_KV_RESOLUTION_WAS_CORRECTED.UnicodeStr()));
    EXPECT_INTERNAL_ERROR(CBatchPageWarning(u""));
    EXPECT_INTERNAL_ERROR(CBatchPageWarning(CDocumentProcessingTip{}));
    CPageWarnings warnings;
    AddMessageWarning(warnings, u"");
    EXPECT_TRUE(warnings.empty());
}

TEST(PageWarnings, StoredMessageWithoutText) {
    VObj::CMemoryFile file(VObj::CBytes{2});
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
    CBatchPageWarning warning(u"old");
    warning.Serialize(archive);
    EXPECT_EQ(warning.GetText(), u"");
    EXPECT_EQ(Tests::Stored(warning), (VObj::CBytes{1, 0}));
}

TEST(PageErrors, AreMadeFromExceptions) {
    using Source = TProcessingMessageSource;
    const auto make = [](auto&& action) -> CErrorText {
        try {
            action();
        } catch (const std::exception& exception) {
            return MakeErrorText(exception);
        }
        return {};
    };
    const CErrorText file = make([] { throw VObj::CFileException(VObj::EFileCause::LockViolation, 33, u"/a"); });
    EXPECT_EQ(file.source, Source::FileError);
    EXPECT_EQ(file.fileName, u"/a");
    EXPECT_EQ(file.code, 12);
    EXPECT_EQ(file.secondCode, 33);
    const CErrorText check = make([] { VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, u"header"); });
    EXPECT_EQ(check.source, Source::CheckError);
    EXPECT_EQ(check.errorId, u"ERR_BAD_ARCHIVE");
    EXPECT_EQ(check.text, VObj::ERR_BAD_ARCHIVE.SubstParam(u"header"));
    const CErrorText internal = make([] { VObj::GenerateInternalError(); });
    EXPECT_EQ(internal.source, Source::InternalError);
    EXPECT_TRUE(internal.fileName.ends_with(u"PageWarningsTest.cpp") && internal.line > 0);
    EXPECT_EQ(make([] { throw std::bad_alloc(); }).source, Source::OutOfMemory);
    EXPECT_EQ(make([] { VObj::ThrowUserException(); }).source, Source::UserBreak);
    EXPECT_EQ(make([] { throw VObj::CCOMException(-5); }).code, -5);
}

TEST(PageErrors, OldOnesHaveATime) {
    VObj::CMemoryFile file(Tests::Bytes("01000000  00 03 00 01 6500 00 02000000 01000000 07"));
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
    VObj::CArray<CErrorText> errors;
    SerializeErrorTexts(archive, errors);
    ASSERT_EQ(errors.size(), 1);
    EXPECT_EQ(errors[0].text, u"e");
    EXPECT_EQ(errors[0].line, 7);
    EXPECT_EQ(errors[0].time.nanoseconds / 1'000'000'000, 1544532060);
}

TEST(PageErrorTranslator, NamesTheFileThatTheUserAdded) {
    const CBatchPageErrorTranslator translator(u"/d/1.source", u"/home/a/1.SOURCE/d/1.source");
    EXPECT_EQ(translator.TranslateText(u"\"/d/1.source\" and /D/1.Source."),
              u"\"/home/a/1.SOURCE/d/1.source\" and /home/a/1.SOURCE/d/1.source.");
    EXPECT_EQ(CBatchPageErrorTranslator({}, u"x").TranslateText(u"/d/1.source"), u"/d/1.source");

    const auto rethrow = [&](VObj::CUnicodeStringView archive) {
        try {
            VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, archive);
        } catch (const std::exception&) {
            translator.Rethrow();
        }
    };
    EXPECT_RAISES(rethrow(u"/d/2.source"), VObj::ERR_BAD_ARCHIVE);
    EXPECT_RAISES(rethrow(u"/d/1.source"), ERR_KV_GENERIC_TEXT_ERROR);
}

}  // namespace
}  // namespace Kavari
