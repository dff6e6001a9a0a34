/*
 * Checks which recognition languages are proposed for the languages of a user. A test class
 * registered as Kavari.SystemLanguages returns a list of ids that the fixture's With sets through
 * a static pointer, so the tests don't depend on the machine. The results are followed from ids to
 * language names, to ranked levels and to the lists offered. The last tests check alphabet classes
 * and membership in groups, including groups within groups.
 */
#include "Options/LanguageDatabase/DefaultLanguages.h"

#include "Options/LanguageDatabase/LanguageClassification.h"
#include "Options/LanguageDatabase/LanguageMatching.h"
#include "Options/OcrLanguage.h"
#include "support/Expect.h"
#include "support/RegisteredClass.h"
#include "support/UserFolders.h"

#include <Kavari/ISystemLanguages.h>

namespace Kavari {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Ids = VObj::CArray<uint16_t>;
using Names = VObj::CArray<VObj::CUnicodeString>;

class CLanguagesOfTest final : public ISystemLanguages {
public:
    // Null until With has run, so GetLanguageIds may be called only after that. It points to the
    // caller's list and doesn't own it.
    static constinit const Ids* ids;
    Ids GetLanguageIds() override { return *ids; }
};
constinit const Ids* CLanguagesOfTest::ids = nullptr;

class DefaultLanguages : public testing::Test {
protected:
    const VObj::CPtr<ILanguageDatabase> database = VObj::CreateObject<ILanguageDatabase>(u"LanguageDatabase");

    /// Calls the function on a system whose user has these languages.
    template <class Function>
    auto With(const Ids& ids, Function&& function) {
        // Both guards live until the function has returned, so its result is computed while the
        // locale and the registered class are in place.
        const Tests::CVariable locale("LC_ALL", u"C");
        const Tests::CRegisteredClass known(VObj::Creatable<CLanguagesOfTest>(u"Kavari.SystemLanguages"));
        // The list must outlive the call of the function. A braced list in the argument does, as
        // it lives to the end of the full expression.
        CLanguagesOfTest::ids = &ids;
        return function();
    }
    Names Create(bool several, const Ids& ids) {
        const auto language = With(ids, [&] { return CreateLanguage(several, *database); });
        // No language at all becomes an empty list of names, so that a case fails by comparison
        // and not by a null pointer.
        return language ? language->GetLanguageNames() : Names();
    }
};

TEST_F(DefaultLanguages, SuitTheUsersLanguages) {
    const Names common{u"English", u"French", u"German", u"Italian", u"Spanish"};
    // The names in "one" are expected when several is false, those in "several" when it is true.
    // The ids 0x0407 and 0x040C give French and German in the first case and the five common
    // languages in the second. An empty list of ids falls back to English or to the same five.
    const struct {
        Ids ids;
        Names one, several;
    } cases[] = {
        {{0x0419, 0x0409}, {u"Mixed"}, {u"Mixed"}},
        {{0x0408, 0x0409}, {u"English", u"Greek"}, {u"English", u"Greek"}},
        {{0x0407, 0x040C}, {u"French", u"German"}, common},
        {{0x0407, 0x0409, 0x0419}, {u"German", u"Mixed"}, {u"English", u"French", u"German", u"Russian", u"Spanish"}},
        {{0x0411}, {u"Japanese+English"}, {u"Japanese+English"}},
        {{0x0411, 0x0409}, {u"Japanese+English"}, {u"Japanese+English"}},
        {{0x0807}, {u"German"}, common},
        {{}, {u"English"}, common},
    };
    for (const auto& [ids, one, several] : cases) {
        EXPECT_EQ(Create(false, ids), one);
        EXPECT_EQ(Create(true, ids), several);
    }
}

TEST_F(DefaultLanguages, AreOfferedInLists) {
    const auto offered = [&] { return GetSystemLanguages(*database); };
    const auto extended = [&] { return GetSystemLanguagesExtended(*database); };
    // Both lists hold five names. Japanese+English is left out here, and in the extended list it
    // comes first and pushes Spanish out.
    EXPECT_THAT(With({0x0411, 0x0415}, offered), ElementsAre(u"Polish", u"English", u"German", u"French", u"Spanish"));
    EXPECT_THAT(With({0x0411, 0x0415}, extended),
                ElementsAre(u"Japanese+English", u"Polish", u"English", u"German", u"French"));
}

TEST_F(DefaultLanguages, AreThoseOfTheSystemAndEnglish) {
    const Tests::CVariable locale("LC_ALL", u"es_ES.UTF-8");
    // Outside With the ids come from the locale, and 0x0409 is added after that of es_ES.
    EXPECT_THAT(GetSystemLanguageIds(), ElementsAre(0x0C0A, 0x0409));
    // With sets the locale to C for the call. Zero and the repeated id are dropped, and nothing is
    // added to the one that is left.
    EXPECT_THAT(With({0, 0x0407, 0x0407}, GetSystemLanguageIds), ElementsAre(0x0407));
}

TEST_F(DefaultLanguages, AreMatchedByTheirIds) {
    // Gives the index of the first level that holds the language. If no level does, it is the
    // number of levels, which is 4.
    const auto match = [&](const Ids& ids, VObj::CUnicodeStringView name) {
        const auto ranked = RankLanguagesById(*database, ids, ELanguageChoice::All);
        const int32_t index = database->GetStdLanguages()->Find(name);
        return std::ranges::find_if(ranked, [&](const auto& level) { return std::ranges::count(level, index) > 0; }) -
               ranked.begin();
    };
    // The levels for English run from the exact first id (0) to an unrelated one (3). Between them
    // are 0x0009, which lacks the upper bits of 0x0409 (1), and 0x0809, which has others (2).
    EXPECT_EQ(match({0x0409, 0x0407}, u"English"), 0);
    EXPECT_EQ(match({0x0009}, u"English"), 1);
    EXPECT_EQ(match({0x0809}, u"English"), 2);
    EXPECT_EQ(match({0x0407}, u"English"), 3);
    EXPECT_EQ(match({0x0409}, u"Mixed"), 4) << "a group is never chosen";
    EXPECT_THAT(GetLanguageNamesById(*database, {}, ELanguageChoice::All, ELanguageMatch::Related), IsEmpty());
    EXPECT_EQ(GetPreferredLanguageName(*database), u"English");
}

TEST_F(DefaultLanguages, AreToldApartByTheirLetters) {
    const std::pair<uint16_t, int32_t> classes[] = {{0x0407, 0}, {0x0419, 1}, {0x0408, 2}, {0x042B, 3},
                                                    {0x040D, 4}, {0x0411, 5}, {0x0401, 5}};
    for (const auto& [id, alphabet] : classes) {
        EXPECT_EQ(GetAlphabetClass(id), alphabet) << id;
    }
    // An id without a known alphabet is an internal error, not a class of its own.
    EXPECT_INTERNAL_ERROR(GetAlphabetClass(0x03FF));
}

TEST_F(DefaultLanguages, BelongToGroups) {
    EXPECT_TRUE(IsEastAsianLanguageName(u"ChineseHongKong"));
    EXPECT_FALSE(IsEastAsianLanguageName(u"Thai"));
    EXPECT_TRUE(IsThaiLanguageId(0x041E));
    EXPECT_TRUE(IsHistoricLanguageName(u"OldEnglish"));
    // Names are compared with regard to case.
    EXPECT_FALSE(IsHistoricLanguageName(u"oldenglish"));
    IStdLanguages& languages = *database->GetStdLanguages();
    EXPECT_TRUE(IsSimpleNonAsianLanguage(*languages.GetAt(languages.Find(u"Greek"))));
    EXPECT_FALSE(IsSimpleNonAsianLanguage(*languages.GetAt(languages.Find(u"KoreanHangul"))));
    EXPECT_FALSE(IsSimpleNonAsianLanguage(*languages.GetAt(languages.Find(u"Mixed"))));

    // This group names itself, so a search through its members has to notice the cycle to come to
    // an end.
    languages.Add({u"Ring", 0, {u"Ring", u"German"}});
    // Its East Asian and historic members can be found only by going into the groups it names.
    languages.Add({u"Deep", 0, {u"Ring", u"Japanese+English", u"OldGerman"}});
    const auto groupsOf = [&](Names names) {
        const CLanguageDatabaseOcrLanguage language(std::move(names));
        return std::pair(HasEastAsianLanguage(language, *database), HasHistoricLanguage(language, *database));
    };
    // Elvish is not added by this test, and neither it nor the circular group may count as East
    // Asian or historic.
    EXPECT_EQ(groupsOf({u"Ring", u"Elvish"}), std::pair(false, false));
    EXPECT_EQ(groupsOf({u"English", u"Deep"}), std::pair(true, true));
}

}  // namespace
}  // namespace Kavari
