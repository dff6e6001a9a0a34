#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/LostPower.h"
#include "support/OtherProcess.h"

#include <VObj/Files/ReplacedFile.h>

#include <sys/stat.h>

namespace VObj {
namespace {

using Tests::COtherProcess;
using Tests::CTestFolder;
using Tests::ReadText;
using Tests::WriteText;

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
        EXPECT_EQ(file.GetLength(), 7);
        file.Close();
        EXPECT_TRUE(CanOtherProcessOpen(path, EOpen::Update));
    }
}

TEST(File, ClosingFreesItAlsoFromForkedProcesses) {
    const CTestFolder folder;
    CFile file(folder / u"file", EOpen::Create);
    const COtherProcess heir([] { return pause() == 0; });
    EXPECT_FALSE(CanOpen(folder / u"file", EOpen::Update));
    file.Close();
    EXPECT_TRUE(CanOpen(folder / u"file", EOpen::Update));
}

TEST(File, AnUnlockedFileIsTakenAgainOnlyUnderItsOwnName) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    CFile file(path, EOpen::Create);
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
    file.Delete();
    EXPECT_EQ(ReadText(path), "another file");
}

TEST(File, ALockFileThatIsDeletedOnReleaseStillExcludes) {
    const CTestFolder folder;
    const auto takeTurns = [&folder] {
        for (int turns = 0; turns < 300;) {
            CFile lock;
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
                               EXPECT_TRUE(text == "new content" || (text == "old" && !hasSucceeded)) << text;
                           });
    Tests::ForEveryFailure([&] { FileSystem::RemoveIgnoreErrors(path); }, [&] { Replace(path, "first content"); },
                           [&](bool hasSucceeded) {
                               const bool isThere = FileSystem::AccessFile(path);
                               EXPECT_TRUE(isThere ? ReadText(path) == "first content" : !hasSucceeded);
                           });
    EXPECT_EQ(FileSystem::List(folder.Path()).size(), 1u);
}

TEST(ReplacedFile, HoldsTheOldContentOrTheNewAfterALostPowerSupply) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    std::string old;
    std::string next;
    const Tests::CLostPower power(1, 20, [&](const CTestFolder& left) {
        const std::string text = FileSystem::AccessFile(left / u"file") ? ReadText(left / u"file") : "";
        EXPECT_TRUE(text == old || text == next) << text;
    });
    for (const std::size_t size : {3000, 1000, 2000}) {
        next = std::string(size, 'x');
        Replace(path, next);
        old = next;
    }
    EXPECT_GT(power.Cuts(), 0);
}

TEST(ReplacedFile, IsHeldWhileItIsWritten) {
    const CTestFolder folder;
    const CUnicodeString path = folder / u"file";
    {
        const CReplacedFile first(path);
        EXPECT_THROW(CReplacedFile second(path), CFileException);
        EXPECT_FALSE(FileSystem::AccessFile(path));
    }
    WriteText(path, "old");
    {
        const CReplacedFile first(path);
        EXPECT_FALSE(CanOpen(path, EOpen::Read));
    }
    EXPECT_EQ(ReadText(path), "old");
}

TEST(ReplacedFile, IsAtMostBusyWhenSeveralMakeIt) {
    const CTestFolder folder(FileSystem::GetVirtualRootDir());
    const CUnicodeString path = folder / u"file";
    const auto makeAndRemove = [&path] {
        for (int i = 0; i < 2000; ++i) {
            try {
                Replace(path, "content");
            } catch (const CFileException& exception) {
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
    Replace(folder / u"link", "new");
    EXPECT_EQ(ReadText(path), "new");
    struct stat status {};
    stat(ToUtf8(path).c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777u, 0640u);
}

}  // namespace
}  // namespace VObj
