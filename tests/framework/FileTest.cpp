/*
 * Checks who may have a file open at the same time, and what is left of it when the writer fails,
 * is killed or loses power. CanOpen tries a mode within this process and CanOtherProcessOpen does
 * so from a forked one, since a lock has to exclude both. The tests of replaced files mostly go
 * through Replace, which writes new content and commits it. They then accept the whole old content
 * or the whole new one and nothing between.
 */
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/KilledProcess.h"
#include "support/LostPower.h"
#include "support/OtherProcess.h"

#include <VObj/Files/FlushTogether.h>
#include <VObj/Files/ReplacedFile.h>

#include <VObj/Files/LoggedFile.h>

#include <sys/stat.h>

namespace VObj {
namespace {

using Tests::COtherProcess;
using Tests::CTestFolder;
using Tests::ReadText;
using Tests::WriteText;

// Every file error gives false, but a cause other than a sharing violation also fails the test.
// The file is local, so a successful try leaves nothing open.
bool CanOpen(CUnicodeStringView path, EOpen mode) {
    try {
        CFile file(path, mode);
        return true;
    } catch (const CFileException& exception) {
        EXPECT_EQ(exception.Cause(), EFileCause::SharingViolation);
        return false;
    }
}

bool CanOtherProcessOpen(CUnicodeStringView path, EOpen mode) {
    return COtherProcess([&] { return CanOpen(path, mode); }).Wait();
}

TEST(File, WhoeverMayWriteHasItAlone) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    // Two readers are the one pair that may share the file; as soon as either side may write, the
    // second is refused.
    struct {
        EOpen first;
        EOpen second;
        bool isAllowed;
    } const cases[] = {
        {EOpen::Read, EOpen::Read, true},      {EOpen::Read, EOpen::Update, false},
        {EOpen::Update, EOpen::Read, false},   {EOpen::Update, EOpen::UpdateOrCreate, false},
        {EOpen::Update, EOpen::Create, false},
    };
    WriteText(path, "content");
    for (const auto& [first, second, isAllowed] : cases) {
        SCOPED_TRACE(testing::Message() << static_cast<int>(first) << " then " << static_cast<int>(second));
        CFile file(path, first);
        EXPECT_EQ(CanOpen(path, second), isAllowed);
        EXPECT_EQ(CanOtherProcessOpen(path, second), isAllowed);
        // Still the seven bytes of "content": a refused Create must not empty the file before it
        // meets the lock.
        EXPECT_EQ(file.GetLength(), 7);
        file.Close();
        EXPECT_TRUE(CanOtherProcessOpen(path, EOpen::Update));
    }
}

TEST(File, ClosingFreesItAlsoFromForkedProcesses) {
    const CTestFolder folder;
    CFile file(folder / u"file", EOpen::Create);
    // The forked process inherits the open file and only waits. A lock that lasts until the last
    // copy of the descriptor is closed would outlive Close here, so Close has to release it
    // expressly.
    const COtherProcess heir([] { return pause() == 0; });
    EXPECT_FALSE(CanOpen(folder / u"file", EOpen::Update));
    file.Close();
    EXPECT_TRUE(CanOpen(folder / u"file", EOpen::Update));
}

TEST(File, ForkedProcessesHaveNoPartInItsLock) {
    const CTestFolder folder;
    CFile file(folder / u"file", EOpen::Create);
    // The child can neither take the lock again nor give it away: its Close must leave the file
    // locked for the parent, as the check after it shows.
    EXPECT_TRUE(COtherProcess([&] {
                    EXPECT_THROW(file.TryLockAgain(), CFileException);
                    file.Close();
                    // A failed expectation in a forked process does not reach the parent's
                    // results, so it is handed on as the return value.
                    return !testing::Test::HasFailure();
                }).Wait());
    EXPECT_FALSE(CanOpen(folder / u"file", EOpen::Read));
}

TEST(File, AnUnlockedFileIsTakenAgainOnlyUnderItsOwnName) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    CFile file(path, EOpen::Create);
    // TryLockAgain has three outcomes: an exception while somebody else holds the file, true once
    // the lock is back, and false when the path no longer leads to this file, be it missing or
    // replaced.
    file.Unlock();
    {
        const CFile other(path, EOpen::Update);
        EXPECT_THROW(file.TryLockAgain(), CFileException);
    }
    EXPECT_TRUE(file.TryLockAgain());
    file.Unlock();
    FileSystem::Remove(path);
    EXPECT_FALSE(file.TryLockAgain());
    WriteText(path, "another file");
    EXPECT_FALSE(file.TryLockAgain());
}

TEST(File, DeletesNoOtherThatTookItsName) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    CFile file(path, EOpen::Create);
    ASSERT_EQ(unlink(ToUtf8(path).c_str()), 0);  // by hand, past the lock
    WriteText(path, "another file");
    // The path now leads to a different file than the open one, so Delete must not go by the name
    // alone.
    file.Delete();
    EXPECT_EQ(ReadText(path), "another file");
}

TEST(File, ALockFileThatIsDeletedOnReleaseStillExcludes) {
    const CTestFolder folder;
    // A process may open the lock file just before its holder deletes it, and then lock a file
    // without a name while the next one creates a new file. Both would believe they are alone. The
    // file inside reveals that, because CreateNew fails for the second, and that exception is not
    // swallowed.
    const auto takeTurns = [&folder] {
        for (int turns = 0; turns < 300;) {
            CFile lock;
            // A refused Open only means that it is somebody else's turn. The loop tries again and
            // does not count it.
            if (Swallow<CFileException>([&] { lock.Open(folder / u"lock", EOpen::Create); })) {
                CFile(folder / u"inside", EOpen::CreateNew).Delete();  // fails when somebody else is inside
                lock.Delete();
                ++turns;
            }
        }
        return true;
    };
    COtherProcess first(takeTurns);
    COtherProcess second(takeTurns);
    COtherProcess third(takeTurns);
    EXPECT_TRUE(first.Wait());
    EXPECT_TRUE(second.Wait());
    EXPECT_TRUE(third.Wait());
}

TEST(File, TellsWhyItCannotBeOpened) {
    const CTestFolder folder;
    WriteText(folder / u"file", "");
    // A missing file and a missing folder are told apart. A file that is in the way of CreateNew
    // has the cause AccessDenied, and only the system error says that it exists. A bare name
    // without a folder must not be reported as a missing path.
    struct {
        CUnicodeString path;
        EOpen mode;
        EFileCause cause;
        int32_t osError;
    } const cases[] = {
        {folder / u"missing", EOpen::Update, EFileCause::FileNotFound, OsError::FileNotFound},
        {folder / u"missing/file", EOpen::Create, EFileCause::PathNotFound, OsError::PathNotFound},
        {folder / u"file", EOpen::CreateNew, EFileCause::AccessDenied, OsError::FileExists},
        {u"missing-without-folder", EOpen::Read, EFileCause::FileNotFound, OsError::FileNotFound},
    };
    for (const auto& expected : cases) {
        try {
            CFile file(expected.path, expected.mode);
            ADD_FAILURE() << ToUtf8(expected.path);
        } catch (const CFileException& exception) {
            EXPECT_EQ(exception.Cause(), expected.cause) << ToUtf8(expected.path);
            EXPECT_EQ(exception.OsError(), expected.osError) << ToUtf8(expected.path);
            EXPECT_EQ(exception.FileName(), expected.path);
        }
    }
}

uint32_t RightsOf(CUnicodeStringView path) {
    struct stat status {};
    // Looks at a link itself and not at its target. The mask keeps the permission bits and drops
    // the file type.
    EXPECT_EQ(lstat(ToUtf8(path).c_str(), &status), 0) << ToUtf8(path);
    return status.st_mode & 0777;
}

/// Whoever may use a folder is never shut out of what is in it, wherever the process that makes it is killed.
TEST(File, WhatBelongsToItsFolderHasItsRightsFromTheStart) {
    const CTestFolder place;
    const CUnicodeString folder = place / u"folder";
    const auto prepare = [&] {
        FileSystem::DelTree(folder);
        FileSystem::MakeDir(folder);
        ASSERT_EQ(chmod(ToUtf8(folder).c_str(), 0777), 0);
    };
    const auto make = [&] {
        // Under this mask new entries would get no rights for group and others, so the full rights
        // expected below can only come from the folder.
        umask(0077);
        CFile(folder + u"/a.loc", EOpen::Create, EBelongs::ToFolder).Write("a", 1);
        CReplacedFile(folder + u"/b.copy", EBelongs::ToFolder).Commit();
        FileSystem::Copy(folder + u"/a.loc", folder + u"/c.source", EBelongs::ToFolder);
        FileSystem::MakeDir(folder + u"/data", EBelongs::ToFolder);
        CLoggedFile logged(folder + u"/d.hdr");
        logged.Lock(EOpen::UpdateOrCreate);
        logged.Write("d", 1);
        logged.Commit();
    };
    Tests::ForEveryKill(prepare, make, [&](bool hasSucceeded) {
        FileSystem::RemoveLeftovers(folder);
        const auto entries = FileSystem::List(folder);
        // Only a run that was not killed has to leave all five entries. Whatever a killed one
        // leaves must already have its final rights.
        EXPECT_TRUE(!hasSucceeded || entries.size() == 5u);
        for (const auto& [name, isFolder] : entries) {
            // Folders take the 0777 of their parent, files the same without the execute bits.
            EXPECT_EQ(RightsOf(FileSystem::MergePath(folder, name)), isFolder ? 0777u : 0666u) << ToUtf8(name);
            EXPECT_FALSE(name.ends_with(u".new"));
        }
    });
}

TEST(File, RefusesPipesAndInAFolderOfItsOwnLinksToo) {
    const CTestFolder folder;
    const CUnicodeString outside = folder / u"outside";
    WriteText(outside, "kept");
    // Opening a pipe can block until somebody opens its other end, so it has to be refused without
    // waiting.
    ASSERT_EQ(mkfifo(ToUtf8(folder / u"pipe").c_str(), 0666), 0);
    ASSERT_EQ(symlink("outside", ToUtf8(folder / u"link").c_str()), 0);
    ASSERT_EQ(symlink("nothing", ToUtf8(folder / u"broken").c_str()), 0);
    // Only AccessDenied counts; another cause or success gives false.
    const auto isRefused = [](auto&& step) {
        try {
            step();
        } catch (const CFileException& exception) {
            return exception.Cause() == EFileCause::AccessDenied;
        }
        return false;
    };
    for (const EOpen mode : {EOpen::Read, EOpen::Update, EOpen::UpdateOrCreate, EOpen::Create}) {
        EXPECT_TRUE(isRefused([&] { CFile(folder / u"pipe", mode); }));
        // What belongs to its folder may not go through a link either, whether the link leads to a
        // file or to nothing.
        for (const CUnicodeString& path : {folder / u"pipe", folder / u"link", folder / u"broken"}) {
            SCOPED_TRACE(ToUtf8(path) + " " + std::to_string(static_cast<int>(mode)));
            EXPECT_TRUE(isRefused([&] { CFile(path, mode, EBelongs::ToFolder); }));
            EXPECT_TRUE(isRefused([&] { CLoggedFile(path).Lock(mode); }));
            EXPECT_TRUE(isRefused([&] { CReplacedFile(path, EBelongs::ToFolder); }));
            EXPECT_TRUE(isRefused([&] { FileSystem::MakeDir(path, EBelongs::ToFolder); }));
        }
    }
    EXPECT_TRUE(isRefused([&] { FileSystem::TakeRightsOfFolder(folder / u"link"); }));
    // Read without a folder's claim, the link is followed. The text shows that none of the refused
    // Create calls emptied the target.
    EXPECT_EQ(ReadText(folder / u"link"), "kept");
    EXPECT_EQ(FileSystem::GetEntryType(folder / u"link"), FileSystem::EEntryType::Link);
    EXPECT_EQ(FileSystem::GetEntryType(folder / u"pipe"), FileSystem::EEntryType::Special);
    // These are outside, pipe, link and broken. Nothing was created through the broken link and no
    // half-made file stayed behind.
    EXPECT_EQ(FileSystem::List(folder.Path()).size(), 4u);
}

// Writes in two parts so that a failure can fall between them: the 11 characters of "new content"
// go out as 5 and 6. Before Commit the path keeps its old content.
void Replace(CUnicodeStringView path, std::string_view text) {
    CReplacedFile file(path);
    file.Content().Write(text.data(), text.size() / 2);
    file.Content().Write(text.data() + text.size() / 2, text.size() - text.size() / 2);
    file.Commit();
}

TEST(ReplacedFile, HoldsTheOldContentOrTheNewWhateverFails) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    Tests::ForEveryFailure([&] { WriteText(path, "old"); }, [&] { Replace(path, "new content"); },
                           [&](bool hasSucceeded) {
                               const std::string text = ReadText(path);
                               // After success the text must be new. A failure may come before or
                               // after the exchange, so either text is fine, but never a mixture.
                               EXPECT_TRUE(text == "new content" || (text == "old" && !hasSucceeded)) << text;
                           });
    Tests::ForEveryFailure([&] { FileSystem::RemoveIgnoreErrors(path); }, [&] { Replace(path, "first content"); },
                           [&](bool hasSucceeded) {
                               const bool isThere = FileSystem::AccessFile(path);
                               // Without an old file, having none is the state before the change
                               // and is allowed only after a failure. A file that is there must be
                               // complete.
                               EXPECT_TRUE(isThere ? ReadText(path) == "first content" : !hasSucceeded);
                           });
    FileSystem::RemoveLeftovers(folder.Path());  // the full disk kept them from being deleted
    EXPECT_EQ(FileSystem::List(folder.Path()).size(), 1u);
}

TEST(ReplacedFile, HoldsTheOldContentOrTheNewAfterALostPowerSupply) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    std::string old;
    std::string next;
    // The check refers to old and next themselves and so sees their current values. A file that is
    // missing reads as empty, which matches old before the first round.
    const Tests::CLostPower power(folder, 1, 20, [&](const CTestFolder& left) {
        const std::string text = FileSystem::AccessFile(left / u"file") ? ReadText(left / u"file") : "";
        EXPECT_TRUE(text == old || text == next) << text;
    });
    // next is set before the exchange and old only after it, so both contents are allowed while it
    // runs. The differing sizes make a wrong length show.
    for (const std::size_t size : {3000, 1000, 2000}) {
        next = std::string(size, 'x');
        Replace(path, next);
        old = next;
    }
    // Without a single cut the check would never have run and the test would prove nothing.
    EXPECT_GT(power.Cuts(), 0);
}

TEST(ReplacedFile, ManyNewOnesReachTheDiskTogether) {
    const CTestFolder folder;
    // The text that the last Flush promised to be on disk. While it is empty, both files may be
    // missing. The texts are single digits, so comparing strings also accepts a newer one that got
    // there early.
    std::string atLeast;
    const Tests::CLostPower power(folder, 1, 20, [&](const CTestFolder& left) {
        for (const char16_t* const name : {u"first", u"second"}) {
            const bool isThere = FileSystem::AccessFile(left / name);
            EXPECT_TRUE(atLeast.empty() || (isThere && ReadText(left / name) >= atLeast));
        }
    });
    VObj::CFlushTogether files;
    for (const char* const text : {"1", "2", "3"}) {  // the later ones replace a file, which must not be lost
        Replace(folder / u"first", text);
        Replace(folder / u"unnamed", text);
        FileSystem::Move(folder / u"unnamed", folder / u"second");
        files.Flush();
        // Raised only after Flush has returned; until then a cut may still show the text of the
        // round before.
        atLeast = text;
    }
    EXPECT_GT(power.Cuts(), 0);
}

TEST(ReplacedFile, IsHeldWhileItIsWritten) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    WriteText(path, "old");
    {
        // Never committed, so the path is blocked while this object lives and has its old content
        // afterwards.
        const CReplacedFile first(path);
        EXPECT_FALSE(CanOpen(path, EOpen::Read));
    }
    EXPECT_EQ(ReadText(path), "old");
}

TEST(ReplacedFile, LeavesOtherFilesOfTheUserAlone) {
    const CTestFolder folder;
    WriteText(folder / u"file", "old");
    // A user's file may happen to have the target's name with .new added. The exchange must get by
    // without that name, even while the file is held.
    const CFile held(folder / u"file.new", EOpen::Create);
    Replace(folder / u"file", "new");
    EXPECT_EQ(ReadText(folder / u"file"), "new");
    EXPECT_TRUE(held.IsInPlace());
}

TEST(ReplacedFile, IsAtMostBusyWhenSeveralMakeIt) {
    const CTestFolder folder(FileSystem::GetVirtualRootDir());
    const CUnicodeString path = folder / u"file";
    const auto makeAndRemove = [&path] {
        for (int i = 0; i < 2000; ++i) {
            try {
                Replace(path, "content");
            } catch (const CFileException& exception) {
                // Two clashes are expected when three processes make and remove the same file:
                // somebody holds it, or a new file of that name already exists. Any other failure
                // is passed on and ends the test.
                if (exception.Cause() != EFileCause::SharingViolation && exception.OsError() != OsError::FileExists) {
                    throw;
                }
            }
            FileSystem::RemoveIgnoreErrors(path);
        }
        return true;
    };
    COtherProcess first(makeAndRemove);
    COtherProcess second(makeAndRemove);
    EXPECT_TRUE(makeAndRemove());
    EXPECT_TRUE(first.Wait());
    EXPECT_TRUE(second.Wait());
}

TEST(ReplacedFile, KeepsRightsAndLinks) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    WriteText(path, "old");
    chmod(ToUtf8(path).c_str(), 0640);
    ASSERT_EQ(symlink("file", ToUtf8(folder / u"link").c_str()), 0);
    // Goes through the link: the file it leads to gets the new content and keeps its 0640.
    Replace(folder / u"link", "new");
    EXPECT_EQ(ReadText(path), "new");
    EXPECT_EQ(RightsOf(path), 0640u);
}

}  // namespace
}  // namespace VObj
