/*
 * Checks the two kinds of recognition language, one made from names in the language database and
 * one from a text language. A creator makes both kinds and loads them from bytes or from a tree of
 * named values, each time over a language that may already be present. The fixture holds one
 * shared sample of each kind, so that the tests can see whether loading replaces, keeps or wrongly
 * alters what was there.
 */
#include "Options/OcrLanguageCreator.h"
#include "support/Damage.h"
#include "support/Expect.h"

#include <Kavari/ILanguageDatabase.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class OcrLanguage : public testing::Test {
protected:
    // The order of these members matters: `names` is made with the creator, and `text` with both
    // the creator and the database.
    const VObj::CPtr<ILanguageDatabase> database = VObj::CreateObject<ILanguageDatabase>(u"LanguageDatabase");
    COcrLanguageCreator creator;
    const VObj::CPtr<const IOcrLanguage> names = MakeWithDictionary(creator.CreateFromNames({u"German", u"English"}));
    const VObj::CPtr<const IOcrLanguage> text =
        MakeWithDictionary(creator.CreateFromTextLanguage(database->CreateTextLanguage({u"French"}, false)));

    static VObj::CPtr<const IOcrLanguage> MakeWithDictionary(VObj::CPtr<IOcrLanguage> language) {
        // The dictionary is added while the language can still be changed. It makes a sample
        // differ from a plain language with the same names, and shows later whether loading has
        // kept it.
        language->GetDictionariesRef() = {u"Chemistry"};
        return language;
    }
    /// The language that a field holds after it was stored and loaded over `present`.
    VObj::CPtr<const IOcrLanguage> Load(const VObj::CBytes& stored, VObj::CPtr<const IOcrLanguage> present) {
        VObj::CMemoryFile file(stored);
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        // Works on a copy of the pointer: loading may put another language into it, and the
        // caller's pointer stays as it was.
        creator.SerializeBinary(archive, present);
        return present;
    }
    VObj::CPtr<const IOcrLanguage> Load(const CNamedValue& stored, VObj::CPtr<const IOcrLanguage> present) {
        CArchiveNode node = CArchiveNode::Loading(stored);
        creator.SerializeNamed(node, present);
        return present;
    }
};

TEST_F(OcrLanguage, PutsNamesInTheRecognisersOrder) {
    // The order given doesn't matter: ChinesePRC and Japanese come before English and German. As
    // names are put in order on creation, lists that differ only in order are equal.
    EXPECT_THAT(creator.CreateFromNames({u"English", u"Japanese", u"German", u"ChinesePRC"})->GetLanguageNames(),
                ElementsAre(u"ChinesePRC", u"Japanese", u"English", u"German"));
    EXPECT_TRUE(creator.CreateFromNames({u"B", u"A"})->IsEqual(*creator.CreateFromNames({u"A", u"B"})));
    EXPECT_FALSE(names->IsEqual(*creator.CreateFromNames({u"German", u"English"}))) << "the dictionaries differ";
    EXPECT_FALSE(names->IsEqual(*text));
    EXPECT_TRUE(names->AsLanguageDatabaseLanguage().AreLanguagesKnown(*database));
    // Unknown names are accepted on creation; only this question to the database finds them.
    EXPECT_FALSE(CLanguageDatabaseOcrLanguage({u"Elvish"}).AreLanguagesKnown(*database));
    EXPECT_INTERNAL_ERROR(names->AsTextLanguageLanguage());
    EXPECT_INTERNAL_ERROR(creator.CreateFromTextLanguage(nullptr));
}

TEST_F(OcrLanguage, IsLoadedOverEitherKind) {
    for (const auto& language : {names, text}) {
        const VObj::CBytes bytes = Tests::Stored(COcrLanguageField(language));
        CNamedValue tree;
        CArchiveNode node = CArchiveNode::Storing(tree);
        VObj::CPtr<const IOcrLanguage> stored = language;
        creator.SerializeNamed(node, stored);
        // Covers an empty field, a language of the same kind and one of the other kind.
        for (const auto& present : {VObj::CPtr<const IOcrLanguage>(), names, text}) {
            EXPECT_TRUE(Load(bytes, present)->IsEqual(*language));
            EXPECT_TRUE(Load(tree, present)->IsEqual(*language));
        }
        Tests::ExpectSurvivesDamage(COcrLanguageField(language));
    }
    // Both samples served as the present language above, so loading must have made new objects and
    // not written into the shared ones.
    EXPECT_THAT(names->GetLanguageNames(), ElementsAre(u"English", u"German")) << "what others share has changed";
    EXPECT_THAT(text->GetLanguageNames(), ElementsAre(u"French"));
}

TEST_F(OcrLanguage, KeepsWhatATextDoesNotMention) {
    // Nothing is stored, so the very same object comes back and not just an equal one.
    EXPECT_EQ(Load(CNamedValue(), text), text);
    CNamedValue tree;
    CNamedValue& language = tree.items.emplace_back(u"language");
    // Only the names are given, so the dictionaries are taken over from the present language. With
    // version 0 below they are not, and come out empty.
    language.Add(u"names", IOcrLanguage::Names{u"Russian"});
    const auto loaded = Load(tree, names);
    EXPECT_THAT(loaded->GetLanguageNames(), ElementsAre(u"Russian"));
    EXPECT_THAT(loaded->GetDictionaries(), ElementsAre(u"Chemistry"));
    language.version = 0;
    EXPECT_THAT(Load(tree, names)->GetDictionaries(), IsEmpty());
}

TEST_F(OcrLanguage, RefusesARecordOfAnotherKind) {
    VObj::CBytes stored = Tests::Stored(COcrLanguageField(names));
    stored[1] = 1;  // a text language, which the record itself denies
    EXPECT_RAISES(Load(stored, nullptr), VObj::ERR_BAD_ARCHIVE);
    // Another number in the same place is refused in the same way.
    stored[1] = 2;
    EXPECT_RAISES(Load(stored, nullptr), VObj::ERR_BAD_ARCHIVE);
}

}  // namespace
}  // namespace Kavari
