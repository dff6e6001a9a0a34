#include "support/Damage.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/StoredNumber.h"
#include "support/UserFolders.h"

#include <Kavari/GenericNotifySource.h>
#include <Kavari/ILanguageDatabase.h>
#include <Kavari/ITextLanguage.h>
#include <Kavari/PropertySet.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using testing::ElementsAre;

class CNoticeCounter final : public IGenericNotifySink {
public:
    void OnBeforeChange(VObj::IObject&) override { ++before; }
    void OnAfterChange(VObj::IObject&) override { ++after; }
    void OnSourceDestroyed(VObj::IObject&, int32_t) override { isSourceGone = true; }

    int before = 0;
    int after = 0;
    bool isSourceGone = false;
};

class LanguageDatabase : public testing::Test {
protected:
    VObj::CPtr<ILanguageDatabase> database = VObj::CreateObject<ILanguageDatabase>(u"LanguageDatabase");
    IStdLanguages& languages = *database->GetStdLanguages();

    const IStdLanguage& Get(VObj::CUnicodeStringView name) { return *languages.GetAt(languages.Find(name)); }
    VObj::CArray<VObj::CUnicodeString> NamesInTextLanguage(const VObj::CArray<VObj::CUnicodeString>& names) {
        VObj::CArray<VObj::CUnicodeString> found;
        const VObj::CPtr<ITextLanguage> textLanguage = database->CreateTextLanguage(names, false);
        for (const CRecognitionLanguage& language : textLanguage->GetLanguages()) {
            found.push_back(language.name);
        }
        return found;
    }
};

TEST_F(LanguageDatabase, KnowsLanguagesAndGroups) {
    EXPECT_EQ(Get(u"English").GetKind(), 1);
    EXPECT_EQ(dynamic_cast<const IStdSimpleLanguage&>(Get(u"Spanish")).GetLanguageId(), 0x0C0A);
    EXPECT_FALSE(dynamic_cast<const IStdSimpleLanguage&>(Get(u"OldSpanish")).IsCommon());
    EXPECT_THAT(dynamic_cast<const IStdGroupLanguage&>(Get(u"Mixed")).GetMemberNames(),
                ElementsAre(u"Russian", u"English"));
    EXPECT_EQ(languages.Find(u"english"), -1);
    EXPECT_THAT(database->SplitLanguageNames(u" English, ChinesePRC+English,,"),
                ElementsAre(u"English", u"ChinesePRC+English"));
}

TEST_F(LanguageDatabase, SaysWhatTheRecogniserCanRead) {
    const Tests::CTestFolder folder;
    const Tests::CVariable models("TESSDATA_PREFIX", folder.Path());
    EXPECT_FALSE(Get(u"English").IsAvailable());
    for (const char16_t* const model : {u"eng", u"rus", u"aze_cyrl"}) {
        Tests::WriteText(folder / model + u".traineddata", "");
    }
    for (const char16_t* const name : {u"English", u"Russian", u"Mixed", u"Azerbaijani"}) {
        EXPECT_TRUE(Get(name).IsAvailable()) << VObj::ToUtf8(name);
    }
    for (const char16_t* const name : {u"German", u"Japanese+English", u"Zulu"}) {
        EXPECT_FALSE(Get(name).IsAvailable()) << VObj::ToUtf8(name);
    }
}

TEST_F(LanguageDatabase, MakesTextLanguages) {
    EXPECT_THAT(NamesInTextLanguage({u"German", u"Mixed", u"English"}), ElementsAre(u"German", u"Russian", u"English"));
    const auto textLanguage = database->CreateTextLanguage({u"Greek"}, true);
    const CRecognitionLanguage& greek = textLanguage->GetLanguages().front();
    EXPECT_NE(greek.alphabet.find(u'ω'), VObj::CUnicodeString::npos);
    EXPECT_NE(greek.alphabet.find(u'z'), VObj::CUnicodeString::npos);
    EXPECT_EQ(greek.dictionaries.size(), 1u);
    EXPECT_INTERNAL_ERROR(database->CreateTextLanguage({u"Elvish"}, false));
    database->SetWordCustomDictionaryPath(u"/own.dic");
    EXPECT_EQ(database->CreateTextLanguage({u"Greek"}, true)->GetLanguages().front().dictionaries.back(),
              (CLanguageDictionary{TLanguageDictionaryKind::WordList, u"/own.dic", 100, true}));

    const VObj::CPtr<VObj::IObject> copy = VObj::DuplicateObject(*textLanguage);
    EXPECT_EQ(VObj::As<ITextLanguage>(copy)->GetLanguages(), textLanguage->GetLanguages());
    const auto load = [](VObj::CArchive& archive) { VObj::DoCreateObject(u"TextLanguage")->Serialize(archive); };
    Tests::ExpectSurvivesDamage(VObj::StoredBytes(*textLanguage), load);
}

TEST_F(LanguageDatabase, KeepsLanguagesOfTheUser) {
    CNoticeCounter listener;
    VObj::As<IGenericNotifySource>(database)->AddListener(listener, 0);
    const int32_t added = languages.Add({u"Dialect", 0x0407, {}});
    EXPECT_FALSE(languages.GetAt(added)->IsBuiltIn());
    languages.Add({u"Both", 0, {u"Dialect", u"Both", u"French"}});
    languages.Replace(added, {u"Slang", 0x0407, {}});
    EXPECT_THAT(NamesInTextLanguage({u"Both"}), ElementsAre(u"French"));
    EXPECT_EQ(listener.after, 3);

    EXPECT_INTERNAL_ERROR(languages.Add({u"English", 0x0409, {}}));
    EXPECT_INTERNAL_ERROR(languages.Add({u"Nameless id", 0x03FF, {}}));
    EXPECT_INTERNAL_ERROR(languages.Replace(added, {u"English", 0x0409, {}}));
    EXPECT_INTERNAL_ERROR(languages.RemoveAt(0));
    EXPECT_EQ(listener.before, 3);

    const auto other = VObj::CreateObject<ILanguageDatabase>(u"LanguageDatabase");
    EXPECT_FALSE(other->HasUserLanguages());
    VObj::CopyObject(*database, *other);
    EXPECT_GE(other->GetStdLanguages()->Find(u"Slang"), 0);
    Tests::ExpectSurvivesDamage(VObj::StoredBytes(*database), [](VObj::CArchive& archive) {
        VObj::DoCreateObject(u"LanguageDatabase")->Serialize(archive);
    });

    languages.RemoveAt(added);
    database->Reset();
    EXPECT_EQ(languages.Find(u"Both"), -1);
    database = nullptr;
    EXPECT_TRUE(listener.isSourceGone);
}

TEST_F(LanguageDatabase, KeepsValues) {
    const auto properties = VObj::As<IPropertySet>(database);
    properties->SetProperty(u"number", VObj::Make<Tests::CStoredNumber>(42));
    const auto other = VObj::CreateObject<IPropertySet>(u"LanguageDatabase");
    other->CopyFrom(*properties);
    properties->SetProperty(u"number", nullptr);
    EXPECT_FALSE(properties->HasProperties());
    EXPECT_EQ(VObj::As<Tests::CStoredNumber>(other->GetProperty(u"number"))->number, 42);
}

}  // namespace
}  // namespace Kavari
