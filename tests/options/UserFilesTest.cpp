/*
 * Checks weighted word lists and two kinds of user files, dictionaries and patterns, each kept in
 * a folder of its own. The fixtures hand out a path inside a test folder that is not created yet,
 * so tests can see when the first file makes it appear. Storing puts the files themselves into the
 * record, and loading replaces the whole content: it either succeeds or leaves what was there
 * before. Names come from users, so the tests also try names and stored paths that would lead out
 * of the folder.
 */
#include "Library/KavariLibrary.h"
#include "Options/UserFiles/EnumWordForms.h"
#include "Options/UserFiles/UserDictionaries.h"
#include "Options/UserFiles/UserPatterns.h"
#include "support/Damage.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"
#include "support/StoredNumber.h"

#include <Kavari/IMorphologyHolder.h>
#include <Ocr/IUserPattern.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

namespace FileSystem = VObj::FileSystem;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using testing::UnorderedElementsAre;
using Tests::ReadText;
using Tests::WriteText;

// The Windows language identifier of US English.
constexpr uint16_t English = 0x409;

/// Names that must not become those of files.
constexpr const char16_t* BadNames[] = {u"", u"..", u"../x", u"a/b", u"a\\b", u"/tmp/x", u"a\nb"};

TEST(EnumWordForms, RaisesWeightsAndAddsTheRest) {
    CEnumWordForms words;
    // Reset has to come first, since Next goes on from where the last reading stopped. The list is
    // not const because reading moves that position.
    const auto list = [](CEnumWordForms& all) {
        std::vector<std::pair<VObj::CUnicodeString, int32_t>> entries;
        all.Reset();
        for (std::pair<VObj::CUnicodeString, int32_t> next; all.Next(next.first, next.second);) {
            entries.push_back(next);
        }
        return entries;
    };
    words.AddWordForm(u"a", 50);
    words.AddWordList(std::vector<VObj::CUnicodeString>{u"a", u"a", u"a"}, std::vector{80, 30, 30});
    words.AddWordList(std::vector<VObj::CUnicodeString>{u"b"});
    words.AddWordForm(u"a", 40);
    // Five additions of "a", at 50, 80, 30, 30 and 40, leave three entries: 50 was raised to 80
    // and one 30 to 40. Equal weights in one list stay separate entries. A list without weights
    // counts as 100, see "b".
    EXPECT_THAT(list(words), ElementsAre(Pair(u"a", 80), Pair(u"a", 40), Pair(u"a", 30), Pair(u"b", 100)));

    CEnumWordForms loaded;
    // This word must be gone afterwards, as loading replaces the list and does not add to it.
    loaded.AddWordForm(u"old", 1);
    VObj::CopyObject(words, loaded);
    // Words that were loaded can be raised like added ones: 80 becomes 90 and no fourth entry
    // appears.
    loaded.AddWordForm(u"a", 90);
    EXPECT_THAT(list(loaded), ElementsAre(Pair(u"a", 90), Pair(u"a", 40), Pair(u"a", 30), Pair(u"b", 100)));
    Tests::ExpectSurvivesDamage(words);

    // Weights run from 1 to 100, so 0 and 101 are the nearest values refused.
    for (const auto& [word, weight] : {std::pair(u"", 1), std::pair(u"a", 0), std::pair(u"a", 101)}) {
        EXPECT_INTERNAL_ERROR(words.AddWordForm(word, weight));
    }
}

class UserFiles : public testing::Test {
protected:
    const Tests::CTestFolder root{FileSystem::GetVirtualRootDir()};
    /// Of the options, and not there at first.
    const VObj::CUnicodeString folder = root / u"options";

    VObj::CArray<VObj::CUnicodeString> Below(VObj::CUnicodeStringView place) const {
        VObj::CArray<VObj::CUnicodeString> names;
        for (const FileSystem::CEntry& entry : FileSystem::List(place)) {
            names.push_back(entry.name);
        }
        return names;
    }
    VObj::CUnicodeString WordList(std::string_view text) const {
        // There is one file for all lists, so each call overwrites the text behind any path
        // returned earlier.
        WriteText(root / u"words.txt", text);
        return root / u"words.txt";
    }
};

class UserDictionaries : public UserFiles {
protected:
    const VObj::CPtr<CUserDictionaries> dictionaries = VObj::Make<CUserDictionaries>(folder);

    UserDictionaries() { EnsureKavariLibrary(); }
};

TEST_F(UserDictionaries, HoldTheWordsOfTextFiles) {
    EXPECT_FALSE(dictionaries->HasDictionaries());
    // Starts with a UTF-8 byte order mark and has an empty line, a lone full stop and a word with
    // spaces around and inside it.
    const VObj::CUnicodeString list = WordList("\xEF\xBB\xBFlexicon\r\n\r\n .\r\n \xC3\xA4 word \r\n");
    // A name already taken gets a number and does not replace the dictionary. The dot in "a.b"
    // belongs to the name and is not read as an extension.
    for (const char16_t* const name : {u"a.b", u"a.b#1", u"a.b#2"}) {
        EXPECT_EQ(dictionaries->CreateDictionary(u"a.b", list, English), name);
    }
    EXPECT_THAT(dictionaries->GetDictionaryNames(), UnorderedElementsAre(u"a.b", u"a.b#1", u"a.b#2"));

    const VObj::CUnicodeString path = dictionaries->GetDictionaryPath(u"a.b#1");
    EXPECT_EQ(path, folder + u"/dic/a.b#1.ukd");
    const auto holder = VObj::CreateObject<IMorphologyHolder>(u"Kavari.MorphologyHolder");
    const auto opened = holder->GetMorphologyEngine().OpenDictionary(English, path);
    // The mark at the start of the file did not become part of the first word.
    EXPECT_EQ(opened->GetWeight(u"lexicon"), 100);
    // Outer spaces are trimmed, the inner one is kept.
    EXPECT_EQ(opened->GetWeight(u"\u00E4 word"), 100);
    // Weight 0 means unknown: a line with just punctuation is skipped and does not make the list
    // fail.
    EXPECT_EQ(opened->GetWeight(u"."), 0);
    EXPECT_INTERNAL_ERROR(dictionaries->GetDictionaryPath(u"unknown"));

    EXPECT_EQ(dictionaries->ImportDictionary(u"imported", path), u"imported");
    EXPECT_EQ(ReadText(dictionaries->GetDictionaryPath(u"imported")), ReadText(path));
    dictionaries->RemoveAll();
    EXPECT_FALSE(dictionaries->HasDictionaries());
    // The files go, their folder stays.
    EXPECT_THAT(Below(folder), ElementsAre(u"dic"));
}

TEST_F(UserDictionaries, LeaveNothingOfAFailure) {
    const VObj::CUnicodeString list = WordList("word");
    for (const char16_t* const name : BadNames) {
        EXPECT_THROW(dictionaries->CreateDictionary(name, list, English), VObj::CFileException);
        EXPECT_THROW(dictionaries->ImportDictionary(name, list), VObj::CFileException);
    }
    // Bad names are refused before anything is created, so not even the folder exists.
    EXPECT_FALSE(FileSystem::AccessDir(folder));
    EXPECT_THROW(dictionaries->ImportDictionary(u"a", root / u"missing"), VObj::CFileException);
    // The tab makes the second word unusable after a good one has been read. What had been written
    // by then has to be removed.
    EXPECT_RAISES(dictionaries->CreateDictionary(u"a", WordList("good\nb\tad"), English),
                  Morphology::ERR_MORPHOLOGY_UNUSABLE_WORD);
    // A lone 0xE4 is not valid UTF-8.
    EXPECT_RAISES(dictionaries->CreateDictionary(u"a", WordList("\xE4"), English), VObj::ERR_BAD_ARCHIVE);
    EXPECT_THAT(Below(folder + u"/dic"), IsEmpty());
}

TEST_F(UserDictionaries, AreReplacedAsAWhole) {
    const VObj::CBytes nothing = VObj::StoredBytes(*dictionaries);
    // Loading nothing into nothing must not create the folder.
    VObj::LoadStoredBytes(*dictionaries, nothing, u"stored");
    EXPECT_FALSE(FileSystem::AccessDir(folder));

    const VObj::CUnicodeString list = WordList("word");
    dictionaries->CreateDictionary(u"a", list, English);
    // A plain word list is accepted here: importing takes the file as it is and does not look
    // inside.
    dictionaries->ImportDictionary(u"b", list);
    const VObj::CBytes stored = VObj::StoredBytes(*dictionaries);
    const auto other = VObj::Make<CUserDictionaries>(root / u"other");
    // A dictionary "b" with other content, and "old", which the record lacks. Loading has to
    // overwrite the one and remove the other.
    other->ImportDictionary(u"b", dictionaries->GetDictionaryPath(u"a"));
    other->ImportDictionary(u"old", list);
    const VObj::CBytes previous = VObj::StoredBytes(*other);

    // A wrong extension, a folder below and a folder above. Storing would not give such paths, so
    // the records are put together by hand.
    for (const char* const path : {"a.txt", "sub/a.ukd", "../a.ukd"}) {
        SCOPED_TRACE(path);
        VObj::CMemoryFile file;
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
        archive.Write("\0\0\1", 3);
        archive.Store(VObj::CString(path));
        archive.Store(int64_t{0});
        archive.Close();
        EXPECT_RAISES(VObj::LoadStoredBytes(*other, file.Bytes(), u"stored"), VObj::ERR_BAD_ARCHIVE);
    }
    {
        // While this file is open it cannot be removed, so replacing fails part of the way and has
        // to be undone. The block closes it again before the load that should succeed.
        const VObj::CFile inUse(other->GetDictionaryPath(u"old"), VObj::EOpen::Read);
        EXPECT_THROW(VObj::LoadStoredBytes(*other, stored, u"stored"), VObj::CFileException);
        EXPECT_THROW(other->RemoveAll(), VObj::CFileException);
    }
    // Equal bytes show that neither the refused records nor the failed replacement and removal
    // left a trace.
    EXPECT_EQ(VObj::StoredBytes(*other), previous);

    VObj::LoadStoredBytes(*other, stored, u"stored");
    EXPECT_EQ(VObj::StoredBytes(*other), stored);
    VObj::LoadStoredBytes(*other, nothing, u"stored");
    EXPECT_FALSE(other->HasDictionaries());
    EXPECT_THAT(Below(root / u"other"), ElementsAre(u"dic"));
}

/// Teaches nothing.
class CSilentTrainer final : public virtual VObj::IObject {
public:
    // Leaves the archive untouched, so LoadPattern has nothing to save and returns false.
    void Serialize(VObj::CArchive&) override {}
};

class UserPatterns : public UserFiles {
protected:
    const VObj::CPtr<CUserPatterns> patterns = VObj::Make<CUserPatterns>(folder);
    Tests::CStoredNumber trainer{7};
};

TEST_F(UserPatterns, AreKnownByTheirNames) {
    patterns->Refresh();
    EXPECT_EQ(patterns->GetCount(), 0);
    // Names are trimmed when added and compared without regard to case, so " abc " is listed as
    // "abc" and "ABC" counts as a duplicate.
    patterns->Add(u" abc ");
    patterns->Add(u"x.y");
    EXPECT_EQ(patterns->GetName(0), u"abc");
    EXPECT_EQ(patterns->Find(u"X.Y "), 1);
    EXPECT_INTERNAL_ERROR(patterns->Add(u"ABC"));
    EXPECT_INTERNAL_ERROR(patterns->Add(u" "));

    // Renaming to the same name is allowed once the spaces are gone, but a mere change of case is
    // refused as a name already taken.
    patterns->Rename(u"abc", u" abc ");
    EXPECT_INTERNAL_ERROR(patterns->Rename(u"abc", u"ABC"));
    EXPECT_INTERNAL_ERROR(patterns->Rename(u"unknown", u"new"));
    patterns->Rename(u"ABC", u"new");
    EXPECT_THAT(Below(folder), ElementsAre(u"new.ptn", u"x.y.ptn"));

    // Not listed yet, but there.
    const auto later = VObj::Make<CUserPatterns>(folder);
    // This object has not read the folder, so its list does not know "new". The file on disk still
    // prevents the name, with a file error in place of the internal error for a listed duplicate.
    EXPECT_THROW(later->Add(u"new"), VObj::CFileException);
    later->Add(u"third");
    EXPECT_THROW(later->Rename(u"third", u"new"), VObj::CFileException);
    later->Refresh();
    EXPECT_EQ(later->GetCount(), 3);
    later->Delete(u"THIRD");
    FileSystem::Remove(later->GetFilePath(u"new"));
    // The file was removed behind its back, and deleting still has to take the name off the list.
    later->Delete(u"new");
    EXPECT_EQ(later->GetCount(), 1);
    EXPECT_THAT(Below(folder), ElementsAre(u"x.y.ptn"));

    for (const char16_t* const name : BadNames) {
        EXPECT_THROW(patterns->GetFilePath(name), VObj::CFileException);
    }
    EXPECT_INTERNAL_ERROR(VObj::Make<CUserPatterns>(u"")->GetFilePath(u"a"));
}

TEST_F(UserPatterns, KeepTheirTrainingWhenTheDiskIsFull) {
    patterns->Add(u"a");
    const VObj::CUnicodeString path = patterns->GetFilePath(u"a");
    // Adding already writes a file; this is its content before any training.
    const std::string untrained = ReadText(path);
    EXPECT_FALSE(patterns->LoadPattern(*VObj::Make<CSilentTrainer>(), u"a"));
    EXPECT_EQ(ReadText(path), untrained);
    EXPECT_THROW(patterns->LoadPattern(trainer, u"missing"), VObj::CFileException);

    const auto train = [&](int32_t number) {
        trainer.number = number;
        EXPECT_TRUE(patterns->LoadPattern(trainer, u"a"));
        return ReadText(path);
    };
    const std::string after = train(8);
    const std::string before = train(7);
    EXPECT_NE(before, after);
    EXPECT_NE(before, untrained);
    // Sets up the file with 7 and then tries 8, with file operations failing. The file must hold
    // one complete version or the other, and the old one is acceptable only if the call failed.
    Tests::ForEveryFailure([&] { train(7); }, [&] { train(8); },
                           [&](bool hasSucceeded) {
                               const std::string found = ReadText(path);
                               EXPECT_TRUE(found == after || (found == before && !hasSucceeded));
                           });
    patterns->Refresh();  // what a full disk keeps from being removed is no pattern
    EXPECT_EQ(patterns->GetCount(), 1);
}

TEST_F(UserPatterns, AreReplacedAsAWhole) {
    // Storing and loading an empty list does not create the folder either.
    VObj::LoadStoredBytes(*patterns, VObj::StoredBytes(*patterns), u"stored");
    EXPECT_FALSE(FileSystem::AccessDir(folder));

    patterns->Add(u"a");
    // One pattern stays untrained and one gets trained, so the record holds both kinds.
    patterns->Add(u"b");
    patterns->LoadPattern(trainer, u"b");
    const VObj::CBytes stored = VObj::StoredBytes(*patterns);
    const auto other = VObj::CreateObject<IUserPatterns>(u"Kavari.UserPatterns");
    other->Add(u"old");
    VObj::LoadStoredBytes(*other, stored, u"stored");
    EXPECT_EQ(other->GetCount(), 2);
    EXPECT_EQ(VObj::StoredBytes(*other), stored);

    Tests::ExpectSurvivesDamage(stored, [&](VObj::CArchive& archive) {
        // A new object for each damaged record, filled with good content first, as there must be
        // something that a failed load could spoil.
        VObj::CPtr<VObj::IObject> damaged = VObj::DoCreateObject(u"Kavari.UserPatterns");
        VObj::LoadStoredBytes(*damaged, stored, u"stored");
        try {
            damaged->Serialize(archive);
        } catch (const std::exception&) {
            EXPECT_EQ(VObj::StoredBytes(*damaged), stored);
            // Passed on after the check, so that the caller still learns that the damaged record
            // was refused.
            throw;
        }
    });
}

TEST_F(UserPatterns, HaveAFolderThatGoesWithThem) {
    auto own = VObj::CreateObject<IUserPatterns>(u"Kavari.UserPatterns");
    const VObj::CUnicodeString path = own->GetFilePath(u"a");
    // Asking for a path does not create the folder; adding the first pattern does.
    EXPECT_FALSE(FileSystem::AccessDir(FileSystem::GetDrivePath(path)));
    own->Add(u"a");
    EXPECT_TRUE(FileSystem::AccessFile(path));
    // Gives up the last reference, and the folder is removed together with its files.
    own = nullptr;
    EXPECT_FALSE(FileSystem::AccessDir(FileSystem::GetDrivePath(path)));
}

}  // namespace
}  // namespace Kavari
