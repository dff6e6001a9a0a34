#include "Library/LanguageConstants.h"
#include "support/Expect.h"

#include <Wendeq/Languages.h>

namespace Kavari {
namespace {

using Wendeq::Languages::GetId;

TEST(LanguageIdSet, HoldsWhatItsTextNames) {
    EXPECT_EQ(CLanguageIdSet(u"\tEnglish  Thai\n").Ids(), (std::set{GetId(u"English"), GetId(u"Thai")}));
    EXPECT_TRUE(CLanguageIdSet(u"  ").Ids().empty());
    EXPECT_EQ(CLanguageIdSet(u"@aLl").Ids().size(), Wendeq::Languages::GetValidIds().size());

    const CLanguageIdSet german(u"@German");
    EXPECT_TRUE(german.Has(GetId(u"German")) && german.Has(0x0C07) && german.Has(GetId(u"OldGerman")));
    EXPECT_FALSE(german.Has(GetId(u"Dutch")));
}

TEST(LanguageIdSet, StopsAtAnUnknownName) {
    CLanguageIdSet set(u"Thai");
    EXPECT_FALSE(set.Parse(u"English Nowhere German"));
    EXPECT_EQ(set.Ids(), std::set{GetId(u"English")});
    for (const VObj::CUnicodeStringView text : {u"ALL", u"@", u"@Nowhere"}) {
        EXPECT_INTERNAL_ERROR(CLanguageIdSet{text});
    }
}

TEST(LanguageConstants, StandForWhatTheyName) {
    for (const VObj::CUnicodeStringView name : {u"Chinese", u"ChineseTaiwan", u"Japanese", u"KoreanHangul"}) {
        EXPECT_TRUE(GetEastAsianLanguageIds().Has(GetId(name)));
    }
    EXPECT_FALSE(GetEastAsianLanguageIds().Has(GetId(u"Thai")));
    EXPECT_TRUE(GetThaiLanguageIds().Has(GetId(u"Thai")));

    // Each is the alphabet of a language that is written with it.
    const VObj::CUnicodeStringView languages[] = {u"English", u"Russian", u"Greek", u"ArmenianEastern", u"Hebrew"};
    const std::size_t sizes[] = {52, 66, 49, 77, 30};
    for (std::size_t i = 0; i < 5; ++i) {
        const VObj::CUnicodeString& letters = GetReferenceAlphabets()[i];
        EXPECT_EQ(std::set(letters.begin(), letters.end()).size(), sizes[i]);
        for (const char16_t letter : letters) {
            EXPECT_TRUE(Wendeq::Languages::GetAlphabet(GetId(languages[i])).Has(letter)) << int{letter};
        }
    }
    EXPECT_TRUE(HyphenLikeCharacters.Has(0x2012) && HyphenLikeCharacters.Has(u'-'));
    EXPECT_FALSE(HyphenLikeCharacters.Has(u'.'));
}

}  // namespace
}  // namespace Kavari
