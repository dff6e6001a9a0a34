#include "support/Expect.h"

#include <VObj/Base/InterfaceLanguage.h>
#include <Wendeq/CodePages.h>
#include <Wendeq/Languages.h>
#include <Wendeq/Letters.h>

#include <algorithm>

namespace Wendeq {
namespace {

using std::string_view_literals::operator""sv;

/// Asked while the program's own objects are made.
const uint16_t englishBeforeMain = Languages::GetId(u"English");

TEST(Languages, KeepTheIdsThatFilesHold) {
    EXPECT_EQ(englishBeforeMain, 0x0409);
    EXPECT_EQ(Languages::GetId(u"ChinesePRC"), 0x0804);
    EXPECT_EQ(Languages::GetId(u"KoreanHangul"), 0x8012);
    EXPECT_EQ(Languages::GetId(u"OldSpanish"), 0x800A);
    EXPECT_EQ(Languages::GetId(u"User"), 0x0200);
    EXPECT_EQ(Languages::GetId(u"english"), 0);
    EXPECT_FALSE(Languages::IsValidName(u""));
}

TEST(Languages, HaveValidPrimaryLanguages) {
    const auto ids = Languages::GetValidIds();
    EXPECT_TRUE(std::ranges::adjacent_find(ids) == ids.end());
    for (const uint16_t id : ids) {
        EXPECT_TRUE(Languages::IsValidId(id)) << id;
        EXPECT_TRUE(Languages::IsValidId(Languages::GetPrimaryLanguage(id))) << id;
    }
    for (int32_t code = 0; VObj::GetSystemLanguageIdFromInterfaceCode(code) != 0; ++code) {
        EXPECT_TRUE(Languages::IsValidId(VObj::GetSystemLanguageIdFromInterfaceCode(code))) << code;
    }
    EXPECT_FALSE(Languages::IsValidId(0));
    EXPECT_FALSE(Languages::IsValidId(0x03FF));
    EXPECT_FALSE(Languages::GetAlphabet(0x03FF).Has(u'a'));
}

TEST(Languages, AreWrittenInTheirOwnScript) {
    const struct {
        uint16_t id;
        char16_t letter, foreign;
    } cases[] = {
        {0x0409, u'z', u'ä'}, {0x0C07, u'ß', u'ж'},  {0x0419, u'ё', u'a'},       {0x0411, u'ア', u'a'},
        {0x7C1A, u'ж', u'a'}, {0x241A, u'ž', u'ж'},  {0x842B, u'և', u'a'},       {0x040D, 0x05D0, u'a'},
        {0x0422, u'ї', u'ы'}, {0x0004, u'中', u'a'}, {0x0412, u'한', u'\uD7FF'},
    };
    for (const auto& [id, letter, foreign] : cases) {
        EXPECT_TRUE(Languages::GetAlphabet(id).Has(letter)) << id;
        EXPECT_FALSE(Languages::GetAlphabet(id).Has(foreign)) << id;
    }
    EXPECT_EQ(Languages::GetAlphabet(0x0437).GetCharacters().size(), 66u);
    EXPECT_TRUE(Languages::GetInterwordPunctuators(0x0C0A).Has(u'¿'));
    EXPECT_FALSE(Languages::GetInterwordPunctuators(0x0409).Has(u'¿'));
    for (const char16_t c : u"-,.;:!?\"'()…—“”"sv) {
        EXPECT_TRUE(Languages::GetInterwordPunctuators(0x0409).Has(c)) << int{c};
    }
    EXPECT_FALSE(Languages::GetInterwordPunctuators(0x0409).Has(u' '));
}

TEST(CodePages, AllHoldTexts) {
    EXPECT_EQ(CodePages::GetId(u"Latin"), 1252u);
    EXPECT_EQ(CodePages::GetId(u"latin"), 0u);
    EXPECT_TRUE(CodePages::IsValidId(1251));
    EXPECT_FALSE(CodePages::IsValidId(0));
    for (const uint32_t id : CodePages::GetValidIds()) {
        const auto bytes = VObj::ToCodePage(u"Text 1", id);
        ASSERT_TRUE(bytes) << id;
        EXPECT_EQ(VObj::FromCodePage(*bytes, id), u"Text 1") << id;
    }
}

TEST(Letters, AreKnownByTheirNames) {
    EXPECT_EQ(Unicode::CreateSetFromNames(" A _Б _Е: _е: Omega sigma1 sigma ar_Ye ar_tch ar_ev  memf 2yod "),
              u"AБЁёΩςσԵճև\u05DD\u05F2");
    EXPECT_INTERNAL_ERROR(Unicode::CreateSetFromNames("A omikron"));
    EXPECT_TRUE(LettersSets::SpaceSeparators.Has(0x3000));
    EXPECT_FALSE(LettersSets::SpaceSeparators.Has(u'-'));
}

}  // namespace
}  // namespace Wendeq
