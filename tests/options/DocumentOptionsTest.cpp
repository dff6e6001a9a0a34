/*
 * Exercises the whole set of document options: copying and resetting chosen parts, reading binary
 * and named records of several versions, and carrying languages, properties and pattern files
 * along. Most tests change one object, pass its state to a second by a copy or a record, and look
 * at what came through. Values that a record lacks are taken from the shared default options,
 * which the fixture resets before it makes its own objects.
 */
#include "Options/DocumentOptions.h"

#include "Foundation/Tools/Base64Coder.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/StoredNumber.h"

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {
namespace {

using testing::ElementsAre;
using EPart = TDocumentOptionsPart;
using CParts = CDocumentOptionsParts;

class DocumentOptions : public testing::Test {
protected:
    // Must stay declared before the two objects below, because MakeDefault reads these defaults
    // while the members are being initialized.
    IDocumentOptions& defaults = Tests::ResetDefaultDocumentOptions();
    VObj::CPtr<CDocumentOptions> options = MakeDefault();
    VObj::CPtr<CDocumentOptions> other = MakeDefault();

    static VObj::CPtr<CDocumentOptions> MakeDefault() {
        auto made = VObj::Make<CDocumentOptions>();
        made->ResetToDefaults();
        return made;
    }

    /// Loads a record of some parts that an older version stored.
    void Load(CParts parts, int32_t version, const std::function<void(VObj::CArchive&)>& storeParts) {
        VObj::CMemoryFile file(u"stored");
        VObj::CArchive writer(file, VObj::CArchive::EDirection::Storing);
        // The old version number goes in front by hand, so that SerializeBinary takes the branch
        // for that version when it reads the record.
        writer.SerializeVersion(version);
        storeParts(writer);
        writer.Close();
        file.Seek(0);
        VObj::CArchive reader(file, VObj::CArchive::EDirection::Loading);
        options->SerializeBinary(parts, reader, COcrOptionsParts::All());
        // Nothing may be left over: a field too few in the branch for an old version would shift
        // whatever is stored behind it.
        EXPECT_EQ(reader.Remaining(), 0);
        EXPECT_EQ(options->GetSerializedVersion(), version);
    }

    /// The options as another object reads them from their named form.
    VObj::CPtr<CDocumentOptions> CopyByNames() {
        CNamedValue tree;
        CArchiveNode writer = CArchiveNode::Storing(tree);
        options->Serialize(writer);
        // The copy starts from the defaults, so any other value found in it must have come through
        // the tree.
        auto copy = MakeDefault();
        CArchiveNode reader = CArchiveNode::Loading(tree);
        copy->Serialize(reader);
        return copy;
    }
};

TEST_F(DocumentOptions, CopyOnlyThePartsAskedFor) {
    options->SetRecognizerThreadsCount(3);
    options->GetLayoutOptions()->SetAttributes({});
    options->GetOcrOptions()->SetPatternName(u"pattern");
    options->GetOcrOptions()->SetCellsCount(5);

    // The first set chooses the parts, the second narrows the OCR options. Here the latter is
    // empty, as no OCR options are asked for.
    options->CopyTo(*other, {EPart::LayoutOptions}, {});
    EXPECT_TRUE(other->GetLayoutOptions()->GetAttributes().IsEmpty());
    // Of the two changed OCR values only the pattern name goes over; the cells count of 5 stays
    // behind and the target keeps its -1. The thread count of 3 belongs to a part that neither
    // call names.
    options->CopyTo(*other, {EPart::OcrOptions}, {TOcrOptionsPart::PatternName});
    EXPECT_EQ(other->GetOcrOptions()->GetPatternName(), u"pattern");
    EXPECT_EQ(other->GetOcrOptions()->GetCellsCount(), -1);
    EXPECT_EQ(other->GetRecognizerThreadsCount(), -1);

    // Resetting takes the same two sets. The layout goes back while the pattern name stays, and
    // once that is reset as well IsDefault() shows that the copies had brought nothing else.
    other->ResetPartsToDefaults({EPart::LayoutOptions}, {});
    EXPECT_FALSE(other->GetLayoutOptions()->GetAttributes().IsEmpty());
    EXPECT_EQ(other->GetOcrOptions()->GetPatternName(), u"pattern");
    other->ResetPartsToDefaults({EPart::OcrOptions}, {TOcrOptionsPart::PatternName});
    EXPECT_TRUE(other->IsDefault());
}

/// A host may do so while it adjusts them.
TEST_F(DocumentOptions, StayAsTheyAreWhenTheyAreTheirOwnDefaults) {
    const VObj::CBytes before = VObj::StoredBytes(defaults);
    // Source and target are one object here, so a reset that emptied the target before reading the
    // source would lose the values it is about to copy.
    defaults.ResetToDefaults();
    EXPECT_EQ(VObj::StoredBytes(defaults), before);
}

TEST_F(DocumentOptions, TakeRecordsOfOlderVersions) {
    // The reference is used across both loads, so loading has to fill the object that is already
    // there and not put another in its place.
    ITextDocumentOptions& text = *options->GetTextDocumentOptions();
    defaults.SetRecognizerThreadsCount(9);
    text.SetAlternativesQuality(70);
    // A General part of version 10 holds just a text that is read and dropped. The thread count is
    // not in it and comes from the defaults as 9, and the quality goes from 70 back to 50.
    Load({EPart::General}, 10, [](VObj::CArchive& archive) { archive.Store(VObj::CUnicodeString(u"dropped")); });
    EXPECT_EQ(options->GetRecognizerThreadsCount(), 9);
    EXPECT_EQ(text.GetAlternativesQuality(), 50);

    text.SetAlternativesQuality(70);
    // By version 30 the part has attributes, a thread count and the orientation options, so 4 from
    // the record wins over the 9 of the defaults. The quality is still missing and falls back to
    // 50 again.
    Load({EPart::General}, 30, [](VObj::CArchive& archive) {
        archive.Store(VObj::CEnumSet{TDocumentOptions::UseMultithreadRecognizer});
        archive.Store(int32_t{4});
        archive.Serialize(*VObj::Make<COrientationDetectionOptions>());
    });
    EXPECT_EQ(options->GetRecognizerThreadsCount(), 4);
    EXPECT_EQ(text.GetAlternativesQuality(), 50);

    const Tests::CTestFolder folder;
    Tests::WriteText(folder / u"words.ukd", "compiled");
    options->GetUserDictionaries()->ImportDictionary(u"words", folder / u"words.ukd");
    // Nothing is stored for the dictionaries at version 32, and loading such a record empties the
    // collection instead of leaving the imported one in it.
    Load({EPart::UserDictionaries}, 32, [](VObj::CArchive&) {});
    EXPECT_FALSE(options->GetUserDictionaries()->HasDictionaries());
}

TEST_F(DocumentOptions, MoveTheSwitchForTextOnPicturesWhereOldRecordsHaveIt) {
    const auto hasSwitch = [&] {
        return options->GetPageAnalysisOptions()->GetAttributes().Has(TPageAnalysisOptions::DetectTextOnPictures);
    };
    const auto load = [&](int32_t version) {
        Load({EPart::ObjectsExtractionOptions}, version, [](VObj::CArchive& archive) {
            archive.WriteSmallValue(0);  // versions of parts
            archive.SerializeVersion(1);
            // The switch is written among the attributes of objects extraction, but hasSwitch
            // looks for it in the page analysis options, where loading has to put it.
            archive.Store(VObj::CEnumSet{TObjectsExtractionOptions::DetectTextOnPictures});
            archive.Store(TTextGraphicsType::Unknown);
            archive.Store(TObjectsExtractionXInfoMode::RasterAndXInfo);
        });
    };
    // Version 53 goes first, while the page analysis does not have the switch yet. The same bytes
    // turn it on only when they are marked 52 or older.
    load(53);
    EXPECT_FALSE(hasSwitch());
    load(52);
    EXPECT_TRUE(hasSwitch());

    // Copies must not turn it on again.
    other->GetPageAnalysisOptions()->SetAttributes({});
    other->GetObjectsExtractionOptions()->CopyFrom(*options->GetObjectsExtractionOptions());
    EXPECT_TRUE(other->GetPageAnalysisOptions()->GetAttributes().IsEmpty());
}

TEST_F(DocumentOptions, RefuseRecordsOfNewerParts) {
    VObj::CBytes stored = VObj::StoredBytes(*options);
    // Stops the test if the layout changes, as the increment below would otherwise spoil some
    // other byte and prove nothing about versions.
    ASSERT_EQ(stored[2], 11);  // the first version of the parts
    ++stored[2];
    EXPECT_RAISES(VObj::LoadStoredBytes(*options, stored, u"stored"), VObj::ERR_BAD_ARCHIVE_VERSION);

    CNamedValue tree;
    CArchiveNode writer = CArchiveNode::Storing(tree);
    options->Serialize(writer);
    // In the named form the version of the parts is text, the first item of the last group. It
    // gets the same 12, one above the 11 that is known.
    tree.items.back().items.front().text = u"12";
    CArchiveNode reader = CArchiveNode::Loading(tree);
    EXPECT_RAISES(options->Serialize(reader), VObj::ERR_BAD_ARCHIVE_VERSION);
}

TEST_F(DocumentOptions, KeepTheLanguagesOfTheUser) {
    // There is no database until GetLanguageDatabase() is called, and copying must not bring one
    // into being on either side.
    EXPECT_FALSE(options->HasLanguageDatabase());
    options->CopyTo(*other, CParts::All(), COcrOptionsParts::All());
    EXPECT_FALSE(other->HasLanguageDatabase());

    IStdLanguages& languages = *options->GetLanguageDatabase()->GetStdLanguages();
    languages.Add({u"Mine", 0, {u"English", u"German"}});
    options->CopyTo(*other, CParts::All(), COcrOptionsParts::All());
    EXPECT_GE(other->GetLanguageDatabase()->GetStdLanguages()->Find(u"Mine"), 0);
    EXPECT_GE(CopyByNames()->GetLanguageDatabase()->GetStdLanguages()->Find(u"Mine"), 0);
    // A language added by the user does not count as a changed option, although copies and records
    // carry it.
    EXPECT_TRUE(options->IsDefault());

    // The filtered database keeps the user language after the other object has dropped its own.
    // Handing it back restores the language while a folder is set; with the folder emptied the
    // same call brings no user languages.
    const auto separate = other->CreateFilteredLanguageDatabase(u"/folder");
    other->ResetLanguageDatabase();
    EXPECT_FALSE(other->GetLanguageDatabase()->HasUserLanguages());
    other->SetLanguageDatabase(*separate);
    EXPECT_TRUE(other->GetLanguageDatabase()->HasUserLanguages());
    separate->SetFolder({});
    other->SetLanguageDatabase(*separate);
    EXPECT_FALSE(other->GetLanguageDatabase()->HasUserLanguages());
}

TEST_F(DocumentOptions, KeepThePropertiesOfTheHost) {
    options->SetProperty(u"number", VObj::Make<Tests::CStoredNumber>(7));
    EXPECT_TRUE(options->IsDefault());
    const auto numberOf = [](CDocumentOptions& some) {
        const auto number = VObj::As<Tests::CStoredNumber>(some.GetProperty(u"number"));
        // Zero stands for a property that is missing or of another type, so it cannot be confused
        // with the stored 7.
        return number ? number->number : 0;
    };
    EXPECT_EQ(numberOf(*CopyByNames()), 7);
    options->CopyTo(*other, CParts::All(), COcrOptionsParts::All());
    EXPECT_EQ(numberOf(*other), 7);
    other->ResetToDefaults();
    EXPECT_FALSE(other->HasProperties());

    // Until version 50 the item was a record of the options.
    VObj::CMemoryFile file(u"property");
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
    options->SerializeBinary({EPart::Properties}, archive, {});
    archive.Close();
    CNamedValue tree;
    // Below version 50 the text of the item is a Base64 form of a binary record that has the
    // Properties part alone. The target lost its properties in the reset above, so the 7 can only
    // come from this item.
    tree.version = 49;
    tree.Add(u"property", VObj::FromUtf8(VeskTools::CBase64Coder::Standard().Encode(file.Bytes())));
    CArchiveNode reader = CArchiveNode::Loading(tree);
    other->SerializeNamed({EPart::Properties}, reader, {});
    EXPECT_EQ(numberOf(*other), 7);
}

TEST_F(DocumentOptions, TakeSettingsByPairs) {
    const CKeyValue refused{u"Kavari.Options.UserPatterns", u"x"};
    const CKeyValues changes{{u"Kavari.Options.Attributes[UseMultithreadRecognizer]", u"true"},
                             {u"Kavari.Options.RecognizerThreadsCount", u"4"},
                             {u"Kavari.Options.TextDocumentOptions.AlternativesQuality", u"70"}};
    CKeyValues pairs = changes;
    pairs.push_back(refused);
    // A pair that cannot be applied is handed back, and the ones before it still take effect.
    EXPECT_THAT(options->ApplyKeyValues(pairs), ElementsAre(refused));
    // The comparison covers spelling and order as well, so the list of changes can be fed back to
    // ApplyKeyValues as it is.
    EXPECT_EQ(options->GetChangedKeyValues(), changes);
}

TEST_F(DocumentOptions, TakeTheirFilesWithThem) {
    options->GetUserPatterns()->Add(u"pattern");
    // The path is kept as a value because the options that own the folder are released below.
    const VObj::CUnicodeString path = options->GetUserPatterns()->GetFilePath(u"pattern");
    EXPECT_TRUE(VObj::FileSystem::AccessFile(path));
    options->CopyTo(*other, CParts::All(), COcrOptionsParts::All());
    // Dropping the last reference removes the folder with its files, so the copy passes only if it
    // has a pattern file of its own.
    options = nullptr;
    EXPECT_FALSE(VObj::FileSystem::AccessDir(VObj::FileSystem::GetDrivePath(path)));
    EXPECT_FALSE(other->IsDefault());
    EXPECT_TRUE(VObj::FileSystem::AccessFile(other->GetUserPatterns()->GetFilePath(u"pattern")));
    // Copying from untouched options also takes away patterns that the target has and the source
    // lacks.
    MakeDefault()->CopyTo(*other, CParts::All(), COcrOptionsParts::All());
    EXPECT_TRUE(other->IsDefault());
}

}  // namespace
}  // namespace Kavari
