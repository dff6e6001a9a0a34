#include "support/Expect.h"

#include <VObj/Base/Text.h>

#include <limits>

namespace VObj {
namespace {

using std::string_view_literals::operator""sv;

TEST(Text, EverySequenceOfUnitsSurvivesUtf8) {
    const struct {
        CUnicodeString text;
        std::string_view bytes;
    } cases[] = {
        {{}, ""},
        {{u'A', 0, 0x7F, 0x80, 0x7FF, 0x800, 0xFFFF}, "A\0\x7F\xC2\x80\xDF\xBF\xE0\xA0\x80\xEF\xBF\xBF"sv},
        {{0xD800, 0xDC00, 0xDBFF, 0xDFFF}, "\xF0\x90\x80\x80\xF4\x8F\xBF\xBF"},
        {{0xD800}, "\xED\xA0\x80"},
        {{0xDC00, u'A', 0xDBFF},
         "\xED\xB0\x80"
         "A\xED\xAF\xBF"},
        {{0xDC00, 0xD800, 0xD800, 0xDC00}, "\xED\xB0\x80\xED\xA0\x80\xF0\x90\x80\x80"},
    };
    for (const auto& [text, bytes] : cases) {
        EXPECT_EQ(ToUtf8(text), bytes);
        EXPECT_EQ(TryFromUtf8(bytes), text) << bytes;
    }
}

TEST(Text, BytesThatAreNoUtf8AreFoundAndReplaced) {
    const struct {
        std::string_view bytes;
        CUnicodeString text;
    } cases[] = {
        {"a\x80z", u"a\uFFFDz"},                            // no start
        {"a\xE2\x82", u"a\uFFFD\uFFFD"},                    // cut short
        {"\xE2\x82z", u"\uFFFD\uFFFDz"},                    // cut short by another character
        {"\xC0\x80", u"\uFFFD\uFFFD"},                      // longer than needed
        {"\xE0\x9F\xBF", u"\uFFFD\uFFFD\uFFFD"},            // the same
        {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"},  // beyond the last character
        {"\xFF", u"\uFFFD"},
    };
    for (const auto& [bytes, text] : cases) {
        EXPECT_EQ(TryFromUtf8(bytes), std::nullopt) << bytes;
        EXPECT_EQ(FromUtf8(bytes), text) << bytes;
    }
}

TEST(Text, CodePagesHoldTheirCharactersToTheLast) {
    const struct {
        uint32_t codePage;
        CUnicodeString text;
        std::string_view bytes;
    } cases[] = {
        {0, u"é", "\xC3\xA9"},
        {1200, u"aé", "a\0\xE9\0"sv},
        {1201, u"aé", "\0a\0\xE9"sv},
        {1251, u"Привет", "\xCF\xF0\xE8\xE2\xE5\xF2"},
        {1252, u"€é", "\x80\xE9"},
        {932, u"日本", "\x93\xFA\x96\x7B"},
        // Their letters combine with signs that may follow, also the last one.
        {1255, u"שלום", "\xF9\xEC\xE5\xED"},
        {1258, u"Pha", "Pha"},
        {20866, u"Да", "\xE4\xC1"},
        {28592, u"Łódź",
         "\xA3\xF3"
         "d\xBC"},
    };
    for (const auto& [codePage, text, bytes] : cases) {
        EXPECT_EQ(ToCodePage(text, codePage), bytes) << codePage;
        EXPECT_EQ(FromCodePage(bytes, codePage), text) << codePage;
    }
    EXPECT_EQ(ToCodePage(u"aПb", 1252), std::nullopt);
    EXPECT_EQ(FromCodePage("\x93", 932), std::nullopt);
    EXPECT_EQ(ToCodePage(u"a", 99999), std::nullopt);
}

TEST(Text, ReadsWholeNumbersOnly) {
    EXPECT_EQ(Value<int32_t>(u"-2147483648"), std::numeric_limits<int32_t>::min());
    for (const CUnicodeStringView text : {u"", u" 1", u"1 ", u"1x", u"+1", u"2147483648", u"1.0", u"0x1", u"１"}) {
        EXPECT_EQ(Value<int32_t>(text), std::nullopt) << ToUtf8(text);
    }
    for (const CUnicodeStringView text : {u"inf", u"nan", u"1e999", u"1,5", u""}) {
        EXPECT_EQ(Value<double>(text), std::nullopt) << ToUtf8(text);
    }
    EXPECT_EQ(Value<bool>(u"True"), true);
    EXPECT_EQ(Value<bool>(u"2"), std::nullopt);
}

TEST(Text, NumbersComeBackFromTheirText) {
    for (const double value : {0.1, -1.0 / 3, 1e300, 5e-324, 123456789012345680.0}) {
        EXPECT_EQ(Value<double>(UnicodeStr(value)), value);
    }
    EXPECT_EQ(UnicodeStr(std::numeric_limits<uint64_t>::max()), u"18446744073709551615");
    EXPECT_EQ(UnicodeStr(true), u"true");
}

TEST(Text, SplitsAndFillsIn) {
    using Parts = CArray<CUnicodeString>;
    EXPECT_EQ(SplitString(u",a,,b,", u","), (Parts{u"a", u"b"}));
    EXPECT_EQ(SplitString(u",a,,b,", u",", EEmptyParts::Keep), (Parts{u"", u"a", u"", u"b", u""}));
    const CUnicodeString parameters[] = {u"%1", u"two"};
    EXPECT_EQ(SubstParam(u"%0 %1 %2 100%", parameters), u"%1 two %2 100%");
}

}  // namespace
}  // namespace VObj
