/*
 * Exercises path handling, listing, moving, copying and deleting on real folders, and the
 * temporary files of a process. The tests build entries in a CTestFolder, run an operation and
 * then compare what is left, mostly through Names or ReadText. What needs another user or the end
 * of a process runs in a COtherProcess. Moves and copies that must be all or nothing run under
 * ForEveryFailure, which takes a preparation, the operation and a check that is told whether the
 * operation succeeded.
 */
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"
#include "support/OtherProcess.h"

#include <VObj/Files/FileSystem.h>

#include <filesystem>
#include <fstream>

namespace VObj {
namespace {

using testing::ElementsAre;
using Tests::COtherProcess;
using Tests::CTestFolder;
using Tests::ReadText;
using Tests::WriteText;

// Keeps the order in which List gives the entries. ElementsAre compares by position, so the
// expectations below also demand that the list is sorted by name.
CArray<CUnicodeString> Names(CUnicodeStringView folder, CUnicodeStringView mask = u"*") {
    CArray<CUnicodeString> names;
    for (const FileSystem::CEntry& entry : FileSystem::List(folder, mask)) {
        names.push_back(entry.name);
    }
    return names;
}

TEST(FileSystem, TakesPathsApartAndTogether) {
    // A backslash separates like a slash and comes back as one. Only the last dot of the last part
    // starts an extension, so b.c.txt splits into b.c and .txt, while the dot in /a.b/c belongs to
    // the folder. A leading dot is part of the name, and a path that ends in a slash has no name.
    struct {
        const char16_t* path;
        const char16_t* folder;
        const char16_t* name;
        const char16_t* ext;
        const char16_t* withTxt;
    } const cases[] = {
        {u"/a/b.c.txt", u"/a/", u"b.c", u".txt", u"/a/b.c.txt"},
        {u"a\\b", u"a/", u"b", u"", u"a/b.txt"},
        {u"/a.b/", u"/a.b/", u"", u"", u"/a.b/.txt"},
        {u"/a.b/c", u"/a.b/", u"c", u"", u"/a.b/c.txt"},
        {u".hidden", u"", u".hidden", u"", u".hidden.txt"},
    };
    for (const auto& expected : cases) {
        EXPECT_EQ(FileSystem::GetDrivePath(expected.path), expected.folder);
        EXPECT_EQ(FileSystem::GetName(expected.path), expected.name);
        EXPECT_EQ(FileSystem::GetExt(expected.path), expected.ext);
        EXPECT_EQ(FileSystem::ReplaceExt(expected.path, u"txt"), expected.withTxt);
    }
    EXPECT_EQ(FileSystem::MergePath(u"/a", u"b\\c"), u"/a/b/c");
    // A second part that is absolute replaces the first.
    EXPECT_EQ(FileSystem::MergePath(u"/a/", u"/b"), u"/b");
    EXPECT_EQ(FileSystem::CanonicalizePath(u"/a//b/../c/./"), u"/a/c");
    // The root has no parent, so going up from it stays there.
    EXPECT_EQ(FileSystem::CanonicalizePath(u"/.."), u"/");
    for (const char16_t* name : {u"", u".", u"..", u"a/b", u"a\\b", u"a\n"}) {
        EXPECT_FALSE(FileSystem::IsPlainName(name));
    }
    EXPECT_TRUE(FileSystem::IsPlainName(u"a..b"));
}

TEST(FileSystem, ListsByMask) {
    const CTestFolder folder;
    for (const char16_t* name : {u"b.loc", u"a.loc", u"a.local", u"plain"}) {
        WriteText(folder / name, "");
    }
    // The missing parent c is made as well. List does not descend, so only c turns up below.
    FileSystem::MakeDir(folder / u"c/d");
    EXPECT_THAT(Names(folder.Path(), u"*.loc"), ElementsAre(u"a.loc", u"b.loc"));
    EXPECT_THAT(Names(folder.Path(), u"?.loc*"), ElementsAre(u"a.loc", u"a.local", u"b.loc"));
    // This mask also takes names without a dot, such as c and plain.
    EXPECT_THAT(Names(folder.Path(), u"*.*"), ElementsAre(u"a.loc", u"a.local", u"b.loc", u"c", u"plain"));
    EXPECT_THROW(FileSystem::List(folder / u"missing"), CFileException);
    WriteText(folder / CUnicodeString(200, u'x'), "");
    // The name is a long run of x and the mask fails only at its final y. A matcher that tried
    // every way to spread the stars over the name would practically never finish, so this also
    // guards the running time.
    EXPECT_THAT(Names(folder.Path(), u"*x*x*x*x*x*x*x*x*x*x*y"), ElementsAre());
    EXPECT_EQ(Names(folder.Path(), u"*x*x*x*x*x*x*x*x*x*x*").size(), 1u);
}

/// A user with other rights was killed before the new entries got those of their folder.
TEST(FileSystem, DeletesWhatNobodyElseCanOpen) {
    const CTestFolder folder;
    const CUnicodeString tree = folder / u"tree";
    const CUnicodeString unnamedFile = FileSystem::NewUnnamedPath(tree + u"/file");
    const CUnicodeString unnamedFolder = FileSystem::NewUnnamedPath(tree + u"/folder");
    FileSystem::MakeDir(unnamedFolder);
    WriteText(unnamedFile, "");
    // Removing an entry takes write permission on the folder around it and none on the entry
    // itself. Both folders are opened to everyone, so the tree can be deleted although its two
    // entries cannot be opened.
    for (const CUnicodeString& path : {folder.Path(), tree}) {
        ASSERT_EQ(chmod(ToUtf8(path).c_str(), 0777), 0);
    }
    for (const CUnicodeString& path : {unnamedFile, unnamedFolder}) {
        ASSERT_EQ(chmod(ToUtf8(path).c_str(), 0), 0);
    }
    constexpr uid_t nobody = 65534;
    EXPECT_TRUE(Tests::COtherProcess([&] {
                    // Only root can change to another user. Under an ordinary account the process
                    // keeps its user, whom mode 0 shuts out as well.
                    const bool isOther = getuid() != 0 || setuid(nobody) == 0;
                    FileSystem::DelTree(tree);
                    return isOther;
                }).Wait());
    EXPECT_THAT(Names(folder.Path()), ElementsAre());
}

TEST(FileSystem, LeavesAloneWhatSomebodyHolds) {
    const CTestFolder folder;
    const CUnicodeString held = folder / u"tree/sub/held";
    FileSystem::MakeDir(folder / u"tree/sub");
    WriteText(held, "held");
    WriteText(folder / u"tree/free", "free");
    EXPECT_TRUE(FileSystem::IsFree(held));
    {
        // Holding the file for reading is enough to block each of the changes below.
        const CFile holder(held, EOpen::Read);
        EXPECT_FALSE(FileSystem::IsFree(held));
        // True only for a sharing violation. Success or another cause gives false, so a change
        // that fails for the wrong reason is noticed.
        const auto isRefused = [](auto&& change) {
            try {
                change();
            } catch (const CFileException& exception) {
                return exception.Cause() == EFileCause::SharingViolation;
            }
            return false;
        };
        EXPECT_TRUE(isRefused([&] { FileSystem::Remove(held); }));
        EXPECT_TRUE(isRefused([&] { FileSystem::Move(held, folder / u"moved"); }));
        // The held file is protected as a target too, not just as a source.
        EXPECT_TRUE(isRefused([&] { FileSystem::Move(folder / u"tree/free", held); }));
        EXPECT_TRUE(isRefused([&] { FileSystem::Copy(folder / u"tree/free", held); }));
        EXPECT_TRUE(isRefused([&] { FileSystem::MoveTree(folder / u"tree", folder / u"moved"); }));
        // The held file lies in a subfolder. That tree/free still has its text afterwards means
        // that the refusal comes before anything is deleted.
        EXPECT_TRUE(isRefused([&] { FileSystem::DelTree(folder / u"tree"); }));
    }
    EXPECT_EQ(ReadText(held), "held");
    EXPECT_EQ(ReadText(folder / u"tree/free"), "free");
    FileSystem::DelTree(folder / u"tree");
    EXPECT_THAT(Names(folder.Path()), ElementsAre());
    // A path at which no file exists counts as free.
    EXPECT_TRUE(FileSystem::IsFree(held));
}

TEST(FileSystem, DeletesReadOnlyFiles) {
    const CTestFolder folder;
    WriteText(folder / u"file", "");
    FileSystem::SetReadOnly(folder / u"file", true);
    EXPECT_TRUE(FileSystem::GetStatus(folder / u"file").isReadOnly);
    FileSystem::Remove(folder / u"file");
    EXPECT_THAT(Names(folder.Path()), ElementsAre());
}

TEST(FileSystem, GivesWhatIsMovedIntoAFolderItsRights) {
    using std::filesystem::perms;
    const auto rightsOf = [](const CUnicodeString& path) {
        return std::filesystem::status(ToUtf8(path)).permissions();
    };
    const CTestFolder folder;
    std::filesystem::permissions(ToUtf8(folder.Path()), static_cast<perms>(0770));
    // The first source shares a file system with the target, the second lies in memory on another
    // one, where a plain rename is impossible. Both ways have to end with the same rights.
    for (const CUnicodeString& place : {folder.Path(), FileSystem::GetVirtualRootDir()}) {
        const CTestFolder source(place);
        WriteText(source / u"file", "");
        std::filesystem::permissions(ToUtf8(source / u"file"), static_cast<perms>(0600));
        FileSystem::Move(source / u"file", folder / u"file", EBelongs::ToFolder);
        // The file came with 0600. It gets the 0770 of its folder without the execute bits, hence
        // 0660; the folder made below keeps them.
        EXPECT_EQ(rightsOf(folder / u"file"), static_cast<perms>(0660));
    }
    FileSystem::MakeDir(folder / u"data");
    FileSystem::TakeRightsOfFolder(folder / u"data");
    EXPECT_EQ(rightsOf(folder / u"data"), static_cast<perms>(0770));
}

TEST(FileSystem, DeletesLinksAndNotWhereTheyLead) {
    const CTestFolder folder;
    const CTestFolder outside;
    WriteText(outside / u"file", "kept");
    FileSystem::MakeDir(folder / u"tree");
    for (const auto& [target, link] :
         {std::pair(outside.Path(), folder / u"tree/folder"), std::pair(outside / u"file", folder / u"tree/file"),
          std::pair(outside.Path(), folder / u"link")}) {
        ASSERT_EQ(symlink(ToUtf8(target).c_str(), ToUtf8(link).c_str()), 0);
    }
    FileSystem::DelTree(folder / u"tree");
    // With a slash at the end the system would follow the link and reach the folder outside, so
    // the slash must not count.
    FileSystem::DelTree(folder / u"link/");
    EXPECT_THAT(Names(folder.Path()), ElementsAre());
    EXPECT_EQ(ReadText(outside / u"file"), "kept");
    EXPECT_INTERNAL_ERROR(FileSystem::DelTree(u""));
    // Each of these paths comes down to the root folder once it is simplified.
    for (const char16_t* root : {u"/tmp/..", u"//", u"///", u"\\\\"}) {
        EXPECT_INTERNAL_ERROR(FileSystem::DelTree(root));
    }
    // System calls take a path only up to its first zero, so this one would act on outside/file
    // itself. It has to be rejected before it gets there.
    const CUnicodeString withZero = (outside / u"file") + u'\0' + u"x";
    EXPECT_INTERNAL_ERROR(FileSystem::Remove(withZero));
    EXPECT_INTERNAL_ERROR(CFile(withZero, EOpen::Create));
    EXPECT_EQ(ReadText(outside / u"file"), "kept");
}

TEST(FileSystem, ABackslashInANameLeadsNowhere) {
    const CTestFolder folder;
    FileSystem::MakeDir(folder / u"tree");
    WriteText(folder / u"file", "kept");
    // To the system a backslash is an ordinary character, so this is one file inside tree. Read
    // with the backslash as a separator, the same name would lead up to the kept file.
    const CString odd = ToUtf8(folder / u"tree") + "/..\\file";
    std::ofstream{odd};
    EXPECT_THAT(Names(folder / u"tree"), ElementsAre());
    EXPECT_THROW(FileSystem::DelTree(folder / u"tree"), CFileException);
    EXPECT_EQ(ReadText(folder / u"file"), "kept");
    // Removed by system call, because DelTree refuses a folder that contains this name.
    EXPECT_EQ(unlink(odd.c_str()), 0);
}

/// Old systems wrote "Größe.txt" so.
TEST(FileSystem, NamesNeedNotBeUtf8) {
    const CTestFolder folder;
    // The bytes F6 and DF are not valid UTF-8 here. The literal is split because a hex escape
    // takes in all hex digits that follow, and the e would become part of it.
    std::ofstream(ToUtf8(folder / u"Gr") +
                  "\xF6\xDF"
                  "e.txt")
        << "text";
    const CArray<CUnicodeString> names = Names(folder / u"");
    ASSERT_EQ(names.size(), 1);
    // The converted name must lead back to the same bytes, or the file could be listed but not
    // opened.
    EXPECT_EQ(ReadText(folder / names[0]), "text");
    // The added character takes two UTF-16 units, which must survive next to whatever stands for
    // the odd bytes.
    FileSystem::Move(folder / names[0], folder / (u"\U0001F600" + names[0]));
    EXPECT_EQ(Names(folder / u""), CArray<CUnicodeString>{u"\U0001F600" + names[0]});
}

/// The test's folder and the one in memory lie on different file systems.
TEST(FileSystem, MovesWholeTreesOrNothing) {
    const CTestFolder disk;
    const CTestFolder memory(FileSystem::GetVirtualRootDir());
    for (const CUnicodeString& target : {disk / u"target", memory / u"target"}) {
        Tests::ForEveryFailure(
            [&] {
                // The run before may have left the tree at either place, so both are cleared
                // first.
                FileSystem::DelTree(target);
                FileSystem::DelTree(disk / u"source");
                FileSystem::MakeDir(disk / u"source/sub");
                WriteText(disk / u"source/sub/file", "content");
                WriteText(disk / u"source/last", "last");
            },
            [&] { FileSystem::MoveTree(disk / u"source", target); },
            [&](bool hasSucceeded) {
                // The tree has to be whole at exactly one place: at the target after success, at
                // the source after failure. A target folder that exists after a failure is an
                // error even if the source is intact.
                const CUnicodeString place = hasSucceeded ? target : disk / u"source";
                EXPECT_EQ(ReadText(FileSystem::MergePath(place, u"sub/file")), "content");
                EXPECT_EQ(ReadText(FileSystem::MergePath(place, u"last")), "last");
                EXPECT_EQ(FileSystem::AccessDir(target), hasSucceeded);
            });
        EXPECT_FALSE(FileSystem::AccessDir(disk / u"source"));
        // The target holds the moved tree by now, and an existing folder is not replaced.
        EXPECT_THROW(FileSystem::MoveTree(disk.Path(), target), CFileException);
    }
}

TEST(FileSystem, MovedAndCopiedFilesReplaceTheirTargetWhole) {
    const CTestFolder disk;
    const CTestFolder memory(FileSystem::GetVirtualRootDir());
    // Both functions have the same signature and run through one pointer. Default arguments do not
    // apply to a call through a pointer, so EBelongs is passed in full.
    for (const auto move : {FileSystem::Move, FileSystem::Copy}) {
        for (const CUnicodeString& target : {disk / u"target", memory / u"target"}) {
            Tests::ForEveryFailure(
                [&] {
                    WriteText(disk / u"source", "new content");
                    WriteText(target, "old");
                },
                [&] { move(disk / u"source", target, EBelongs::ToUser); },
                [&](bool hasSucceeded) {
                    const std::string text = ReadText(target);
                    // A failure may be reported after the new content is in place, so both texts
                    // are allowed then. After success only the new one is.
                    EXPECT_TRUE(text == "new content" || (text == "old" && !hasSucceeded)) << text;
                });
            EXPECT_EQ(FileSystem::AccessFile(disk / u"source"), move == FileSystem::Copy);
        }
    }
}

TEST(TempFile, GoesWithTheProcessUnlessMadePermanent) {
    const CTestFolder folder;
    const CUnicodeString own = TempFile::NewInDir(folder.Path(), u"own.", u"tmp");
    EXPECT_TRUE(TempFile::IsTempFile(own));
    EXPECT_FALSE(TempFile::IsTempDir(own));
    // Inherits the knowledge of own from this process but must not delete it when it ends.
    COtherProcess process([&folder]() -> bool {
        WriteText(TempFile::NewInDir(folder.Path(), u"", u".tmp"), "gone");
        FileSystem::MakeDir(FileSystem::MergePath(TempFile::NewDirInDir(folder.Path()), u"gone"));
        TempFile::MakePermanent(TempFile::NewInDir(folder.Path(), u"", u"tmp"), folder / u"moved");
        const CUnicodeString kept = TempFile::NewDirInDir(folder.Path(), u"");
        // Source and target are the same: the folder stays where it is and merely stops being
        // temporary. The move after it shows that it can then be treated like any other.
        TempFile::MakePermanentDir(kept, kept);
        FileSystem::MoveTree(kept, folder / u"kept");
        // Ends the process in the ordinary way, so that exit handlers and static destructors run.
        // No return is ever reached, which is why the lambda states its type.
        std::exit(EXIT_SUCCESS);
    });
    EXPECT_TRUE(process.Wait());
    EXPECT_THAT(Names(folder.Path()), ElementsAre(u"kept", u"moved", FileSystem::GetNameExt(own)));
    TempFile::Delete(own);
    EXPECT_FALSE(FileSystem::AccessFile(own));
    // This file was made permanent and is no longer a temporary one, so deleting it as such is an
    // error.
    EXPECT_INTERNAL_ERROR(TempFile::Delete(folder / u"moved"));
}

TEST(FileSystem, KnowsItsPlaces) {
    EXPECT_TRUE(FileSystem::AccessFile(FileSystem::GetEXEFileName()));
    // The module is found from an address inside it: a function of this test lies in the program,
    // one of FileSystem in the library.
    EXPECT_EQ(FileSystem::GetModuleFileName(reinterpret_cast<const void*>(&Names)), FileSystem::GetEXEFileName());
    EXPECT_EQ(FileSystem::GetNameExt(
                  FileSystem::GetModuleFileName(reinterpret_cast<const void*>(&FileSystem::GetEXEFileName))),
              u"libVeskObj.so");
    const CUnicodeString root = FileSystem::GetVirtualRootDir();
    EXPECT_TRUE(FileSystem::IsVirtualObject(FileSystem::MergePath(root, u"file")));
    EXPECT_FALSE(FileSystem::IsVirtualObject(FileSystem::MergePath(root, u"../file")));
    EXPECT_FALSE(FileSystem::IsFree(root));
    const CTestFolder folder;
    // The folder beside the given path wins if it exists. Otherwise the third argument counts, and
    // without one the path is returned although nothing is there yet.
    EXPECT_EQ(GetSharedFilesFolder(folder.Path(), u"Data"), folder / u"Data");
    EXPECT_EQ(GetSharedFilesFolder(folder.Path(), u"Data", u"/other"), u"/other");
    FileSystem::MakeDir(folder / u"Data");
    EXPECT_EQ(GetSharedFilesFolder(folder.Path(), u"Data", u"/other"), folder / u"Data");
}

}  // namespace
}  // namespace VObj
