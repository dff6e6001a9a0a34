/*
 * Filters the standard languages by the shared engine options and checks what the database then
 * shows, counts, accepts and announces. The tests change the list of allowed names, its flags or
 * the attributes of the engine options, and the database follows without being called. Positions
 * refer to the visible languages alone, so they shift with the filter. As the engine options
 * outlive each test, the fixture saves the attributes and puts them back.
 */
#include "Options/LanguageDatabase/FilteredLanguageDatabase.h"

#include "Foundation/Messages.h"
#include "Library/KavariOptions.h"
#include "support/Expect.h"
#include "support/StoredNumber.h"

#include <Kavari/ITextLanguage.h>

#include <VObj/Archive/StoredObjects.h>

#include <thread>

namespace Kavari {
namespace {

using testing::ElementsAre;
using Flags = VObj::CEnumSet<TStringListFlags>;
using Names = VObj::CArray<VObj::CUnicodeString>;

// Writes "<" before a change, ">" after it and "x" when the source is destroyed, so one string
// shows both the number of notices and their order.
class CNoticeLog final : public IGenericNotifySink {
public:
    void OnBeforeChange(VObj::IObject&) override { text += "<"; }
    void OnAfterChange(VObj::IObject&) override { text += ">"; }
    void OnSourceDestroyed(VObj::IObject&, int32_t) override { text += "x"; }

    std::string text;
};

class FilteredLanguageDatabase : public testing::Test {
protected:
    const VObj::CPtr<IKavariOptions> engineOptions = GetKavariOptions();
    const VObj::CEnumSet<TKavariOptions> attributes = engineOptions->GetAttributes();
    VObj::CPtr<CFilteredLanguageDatabase> database = VObj::Make<CFilteredLanguageDatabase>();
    // Refers into the database above, so it has to be declared after it, and it is usable only
    // while something still holds the languages.
    IStdLanguages& languages = *database->GetStdLanguages();

    void SetUp() override { engineOptions->SetAttributes({}); }
    void TearDown() override {
        // Clears the list and restores the attributes, or the filter of one test would hide
        // languages in the next.
        engineOptions->SetStringList({}, {});
        engineOptions->SetAttributes(attributes);
    }

    Names Shown() {
        Names names;
        for (int32_t i = 0; i < languages.GetCount(); ++i) {
            names.push_back(languages.GetAt(i)->GetName());
        }
        return names;
    }
};

TEST_F(FilteredLanguageDatabase, ShowsWhatTheEngineOptionsAllow) {
    // Counted on a new database, which has not heard of any change to the engine options and
    // therefore hides nothing.
    const int32_t all = VObj::Make<CFilteredLanguageDatabase>()->GetStdLanguages()->GetCount();
    EXPECT_GT(all, 100) << "nothing is hidden before the first change";
    languages.Add({u"Dialect", 0x0407, {}});
    languages.Add({u"Runes", 0x0200, {}});
    languages.Add({u"Patois", 0x040C, {}});
    languages.Add({u"Own", 0, {u"Dialect", u"Runes"}});
    // Hidden is not removed: none of the four is shown, but HasUserLanguages() still finds them.
    EXPECT_THAT(Shown(), ElementsAre());
    EXPECT_TRUE(database->HasUserLanguages());
    EXPECT_TRUE(database->AreUserLanguagesProhibited());

    const Names listed{u"English", u"Russian", u"German", u"Elvish"};
    engineOptions->SetStringList(listed, {});
    // The result is in the order of the database and not of the list, and the unknown name Elvish
    // is passed over.
    EXPECT_THAT(Shown(), ElementsAre(u"German", u"English", u"Russian"));
    EXPECT_EQ(database->GetEditableDictionaries()->GetCount(), 3);
    engineOptions->SetStringList(listed, {TStringListFlags::GroupLanguages});
    // This flag adds the group Mixed to the three listed names.
    EXPECT_THAT(Shown(), ElementsAre(u"German", u"English", u"Russian", u"Mixed"));
    engineOptions->SetStringList(listed, Flags::All());
    // With all flags set the added languages appear as well, except Patois, which the filter still
    // hides.
    EXPECT_THAT(Shown(), ElementsAre(u"German", u"English", u"Russian", u"Mixed", u"Dialect", u"Runes", u"Own"));
    EXPECT_EQ(database->GetEditableDictionaries()->GetCount(), 4);
    EXPECT_FALSE(database->AreUserLanguagesProhibited());

    engineOptions->SetAttributes({TKavariOptions::NoLanguageRestrictions});
    // Without restrictions the list plays no part, and all four added languages are counted on top
    // of the standard ones.
    EXPECT_EQ(languages.GetCount(), all + 4);
}

TEST_F(FilteredLanguageDatabase, CountsPlacesAmongWhatIsShown) {
    engineOptions->SetStringList({u"English", u"German"}, Flags::All());
    // German is at 0 and English at 1. French exists in the database but is hidden, so it is not
    // found.
    EXPECT_EQ(languages.Find(u"English"), 1);
    EXPECT_EQ(languages.Find(u"French"), -1);
    // A language that the filter hides has no position to return, so Add gives -1; Dialect is
    // visible and lands behind the two listed names at 2.
    EXPECT_EQ(languages.Add({u"Patois", 0x040C, {}}), -1);
    EXPECT_EQ(languages.Add({u"Dialect", 0x0407, {}}), 2);
    languages.Replace(2, {u"Slang", 0x0407, {}});
    EXPECT_EQ(languages.GetAt(2)->GetName(), u"Slang");
    languages.RemoveAt(2);
    EXPECT_THAT(Shown(), ElementsAre(u"German", u"English"));
    // Two languages are visible now, so 2 is out of range even though the full list is far longer.
    EXPECT_INTERNAL_ERROR(languages.GetAt(2));
    EXPECT_INTERNAL_ERROR(languages.RemoveAt(-1));

    EXPECT_EQ(database->CreateTextLanguage({u"German"}, false)->GetLanguages().size(), 1u);
    try {
        // The error names only the refused languages, hidden and unknown ones alike, in the order
        // asked for. German is allowed and is left out of it.
        database->CreateTextLanguage({u"French", u"German", u"Elvish"}, false);
        ADD_FAILURE() << "hidden languages were taken";
    } catch (const VObj::CCheckException& raised) {
        EXPECT_TRUE(raised.Is(ERR_KV_LANGUAGE_NOT_SUPPORTED));
        EXPECT_EQ(raised.Parameters().front(), u"French, Elvish");
    }
}

TEST_F(FilteredLanguageDatabase, TellsOfChanges) {
    CNoticeLog log;
    database->AddListener(log, 0);
    database->SetFolder(u"/folder");
    // Taking the text also empties the log, so each check sees only the notices since the last
    // one.
    EXPECT_EQ(std::exchange(log.text, {}), "<>");
    languages.Add({u"Runes", 0x0200, {}});
    engineOptions->SetStringList({}, Flags::All());
    // One pair is for the added language and one for the change of the engine options, which the
    // database passes on to its own listeners.
    EXPECT_EQ(std::exchange(log.text, {}), "<><>");
    const VObj::CBytes stored = VObj::StoredBytes(*database);
    EXPECT_EQ(log.text, "");
    database->Reset();
    EXPECT_THAT(Shown(), ElementsAre());
    log.text.clear();
    // Loading sends a single pair of notices, however much it replaces.
    VObj::LoadStoredBytes(*database, stored, u"stored");
    EXPECT_THAT(Shown(), ElementsAre(u"Runes"));
    EXPECT_EQ(std::exchange(log.text, {}), "<>");

    // Keeps the languages alive after the database goes, as the reference in the fixture does not.
    const VObj::CPtr<IStdLanguages> held(&languages);
    database = nullptr;
    EXPECT_EQ(log.text, "x");
    EXPECT_GT(held->GetCount(), 100) << "without the database nothing is hidden";
    // The engine options must no longer call the destroyed database when they change.
    engineOptions->SetStringList({}, {});
}

TEST_F(FilteredLanguageDatabase, KeepsValues) {
    database->SetProperty(u"number", VObj::Make<Tests::CStoredNumber>(42));
    EXPECT_THAT(database->GetPropertyNames(), ElementsAre(u"number"));
    EXPECT_TRUE(database->GetPropertyConst(u"number"));
}

/// Each document has one, and the thread that works on it makes and destroys it.
TEST_F(FilteredLanguageDatabase, ComesAndGoesInSeveralThreads) {
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 8; ++thread) {
        threads.emplace_back([] {
            for (int i = 0; i < 200; ++i) {
                VObj::Make<CFilteredLanguageDatabase>();
            }
        });
    }
    // Destroying a std::jthread joins it, so all 1600 databases are gone before the engine options
    // change. The one in the fixture must still hear of that change.
    threads.clear();
    engineOptions->SetStringList({u"German"}, {});
    EXPECT_THAT(Shown(), ElementsAre(u"German"));
}

}  // namespace
}  // namespace Kavari
