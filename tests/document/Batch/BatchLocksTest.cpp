#include "Document/Batch/BatchLocks.h"

#include "Document/Batch/BatchFolderExclusiveLock.h"
#include "Foundation/Messages.h"
#include "Library/KavariOptions.h"
#include "support/Bytes.h"
#include "support/Damage.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/OtherProcess.h"

#include <fstream>

namespace {

using namespace Kavari;
using testing::ElementsAre;
using testing::IsEmpty;
using VObj::CArchive;
namespace FileSystem = VObj::FileSystem;

CBatchPlace PlaceIn(const VObj::CUnicodeString& folder) {
    CBatchPlace place{folder, folder, {}};
    place.settings.flags = {TDocumentSettingsFlag::NoUserInteraction};
    return place;
}

TEST(LockFile, SaysWhoHoldsIt) {
    const Tests::CTestFolder folder;
    const VObj::CUnicodeString path = folder / u"one.loc";
    CLockFile file;
    CLockFile other;
    EXPECT_TRUE(file.Create(path));
    EXPECT_TRUE(file.IsInPlace());
    EXPECT_FALSE(other.Create(path));
    EXPECT_FALSE(CLockFile::RemoveIfFree(path));
    const auto options = GetKavariOptions();
    const VObj::CUnicodeString text = u"User: " + options->GetUserName() + u"\r\nWorkstation: " +
                                      options->GetWorkstationName() + u"\r\nPID: " + VObj::UnicodeStr(getpid()) +
                                      u"\r\n";
    std::ifstream stored(VObj::ToUtf8(path));
    EXPECT_EQ(std::string(std::istreambuf_iterator(stored), {}), VObj::ToUtf8(text));

    // Somebody has deleted the folder and made a new one, say.
    unlink(VObj::ToUtf8(path).c_str());
    EXPECT_FALSE(file.IsInPlace());
    EXPECT_TRUE(other.Create(path));
    file.Release();
    EXPECT_TRUE(other.IsInPlace());
    other.Release();
    EXPECT_THAT(Tests::NamesIn(folder.Path()), IsEmpty());
}

TEST(LockFile, IsNotHeldByAForkedProcess) {
    const Tests::CTestFolder folder;
    CLockFile file;
    EXPECT_TRUE(file.Create(folder / u"one.loc"));
    Tests::COtherProcess forked([&] { return !file.IsHeld(); });
    EXPECT_TRUE(forked.Wait());
    EXPECT_FALSE(CLockFile::RemoveIfFree(folder / u"one.loc"));
}

class BatchFolderExclusiveLock : public testing::Test {
protected:
    struct CSession {
        explicit CSession(const CBatchPlace& sessionPlace) : place(sessionPlace) { locks.OpenSession(); }

        CBatchPlace place;
        CBatchLocks locks{place};
        CBatchFolderExclusiveLock folderLock{place, locks};
    };

    const Tests::CTestFolder folder;
    CSession first{PlaceIn(folder.Path())};
};

TEST_F(BatchFolderExclusiveLock, KeepsOthersOut) {
    CSession second(first.place);
    first.folderLock.Enter();
    EXPECT_TRUE(first.folderLock.TryEnter());
    first.folderLock.Leave();
    EXPECT_FALSE(second.folderLock.TryEnter());
    EXPECT_RAISES(first.folderLock.CheckNotConcurrentlyAccessed(), ERR_KV_BATCH_FOLDER_CONCURENTLY_ACCESSED);
    first.folderLock.Leave();
    first.locks.CloseSession();

    const CBatchFolderGuard guard(second.folderLock);
    EXPECT_TRUE(second.folderLock.IsNotConcurrentlyAccessed());
}

TEST_F(BatchFolderExclusiveLock, WaitsNoLongerThanTheHostWants) {
    struct CGivingUp final : IWaitCallback {
        bool OnWait(int32_t) override { return ++waits < 3; }
        int waits = 0;
    };
    const auto callback = VObj::Make<CGivingUp>();
    GetKavariOptions()->SetWaitCallback(callback);
    const VObj::CRollback restoring([] { GetKavariOptions()->SetWaitCallback(nullptr); });
    CSession second(first.place);
    second.place.settings.flags.Add(TDocumentSettingsFlag::RetryWhenBusy);
    const CBatchFolderGuard guard(first.folderLock);
    EXPECT_RAISES(second.folderLock.Enter(), ERR_KV_BATCH_FOLDER_BUSY);
    EXPECT_EQ(callback->waits, 3);
    EXPECT_FALSE(second.folderLock.IsHeld());
}

TEST_F(BatchFolderExclusiveLock, RemovesTheFilesOfDeadSessions) {
    Tests::WriteText(folder / (VObj::CGuid::Create().UnicodeStr() + u".loc"), "dead");
    Tests::WriteText(folder / u"notes.loc", "the user's");
    const CBatchFolderGuard guard(first.folderLock);
    EXPECT_TRUE(first.folderLock.IsNotConcurrentlyAccessed());
    EXPECT_THAT(
        Tests::NamesIn(folder.Path()),
        testing::UnorderedElementsAre("PLFolder.loc", "notes.loc", VObj::ToUtf8(first.locks.GetSessionId()) + ".loc"));
}

/// Sessions of a document whose header is this table alone.
class BatchLocks : public testing::Test {
protected:
    static VObj::CArray<uint32_t> Read(CBatchLocks& locks, VObj::CBaseFile& file) {
        file.Seek(0);
        CArchive archive(file, CArchive::EDirection::Loading);
        VObj::CArray<uint32_t> pages;
        for (const CPageId page : locks.Serialize(archive)) {
            pages.push_back(page.value);
        }
        return pages;
    }
    VObj::CArray<uint32_t> Read(CBatchLocks& locks) { return Read(locks, header); }
    static void Write(CBatchLocks& locks, VObj::CBaseFile& file) {
        file.Seek(0);
        CArchive archive(file, CArchive::EDirection::Storing);
        locks.Serialize(archive);
        archive.Close();
    }
    void Write(CBatchLocks& locks) { Write(locks, header); }

    const Tests::CTestFolder folder;
    const CBatchPlace place = PlaceIn(folder.Path());
    const CPageId page{1};
    const CBatchLockKey image = CBatchLockKey::SourceImage(5);
    const CBatchLockKey data = CBatchLockKey::EntireDocumentData();
    CBatchLocks first{place};
    CBatchLocks second{place};
    VObj::CMemoryFile header{u"header"};

    void SetUp() override {
        first.OpenSession();
        second.OpenSession();
        Write(first);
        Read(second);
    }
};

TEST_F(BatchLocks, AreSeenByOtherSessions) {
    for (const CBatchLockKey& key : {CBatchLockKey(page), CBatchLockKey(CPageId{2}), image, data}) {
        first.AddLock(key);
    }
    EXPECT_INTERNAL_ERROR(first.AddLock(image));
    Write(first);
    EXPECT_THAT(Read(second), ElementsAre(1, 2));
    EXPECT_THAT(Read(second), IsEmpty());
    EXPECT_TRUE(second.IsLocked(page) && second.IsLocked(data));
    EXPECT_FALSE(second.IsLockedBySession(page) || second.IsLockedBySession(data));
    EXPECT_INTERNAL_ERROR(second.AddLock(page));
    EXPECT_INTERNAL_ERROR(second.RemoveLock(page));
    EXPECT_EQ(second.GetLockRecord(page), first.GetLockRecord(page));
    EXPECT_EQ(&second.GetLockRecord(page).User(), &second.GetLockRecord(data).User());
    EXPECT_EQ(second.GetForeignSessionCount(), 1);

    second.AddLock(image);
    Write(second);
    EXPECT_THAT(Read(first), IsEmpty());
    first.RemoveLock(image);
    first.RemoveLock(page);
    Write(first);
    EXPECT_THAT(Read(second), ElementsAre(1));
    EXPECT_TRUE(second.IsLockedBySession(image));
    second.RemoveLock(image);
    EXPECT_FALSE(second.IsLocked(image));
}

TEST_F(BatchLocks, OfASessionAreWhatItSaysThemselves) {
    first.AddLock(page);
    Write(first);
    // Neither this change nor the next could be stored.
    first.RemoveLock(page);
    first.AddLock(CPageId{2});
    first.AddLock(image);
    first.ForgetFile();
    // Meanwhile somebody else has taken one of them.
    Read(second);
    second.AddLock(CPageId{2});
    Write(second);

    EXPECT_THAT(Read(first), ElementsAre(2));
    EXPECT_FALSE(first.IsLocked(page) || first.IsLockedBySession(CPageId{2}));
    EXPECT_TRUE(first.IsLockedBySession(image));
    Write(first);
    EXPECT_THAT(Read(second), ElementsAre(1));
    EXPECT_TRUE(second.IsLocked(image) && second.IsLockedBySession(CPageId{2}));
}

TEST_F(BatchLocks, OfAKilledProcessGo) {
    const VObj::CUnicodeString path = folder / u"header";
    Tests::COtherProcess other([&] {
        CBatchLocks killed(place);
        killed.OpenSession();
        killed.AddLock(page);
        VObj::CFile file(path, VObj::EOpen::Create);
        Write(killed, file);
        _exit(EXIT_SUCCESS);
        return false;
    });
    EXPECT_TRUE(other.Wait());
    second.AddLock(image);
    first.AddLock(image);
    Write(second);
    VObj::CFile file(path, VObj::EOpen::Read);
    first.ForgetFile();
    EXPECT_THAT(Read(first, file), ElementsAre(1));
    EXPECT_EQ(Tests::NamesIn(folder.Path()).size(), 4u);
    first.RemoveStaleLocks();
    EXPECT_FALSE(first.IsLocked(page));
    EXPECT_TRUE(first.IsLockedBySession(image));
    EXPECT_EQ(Tests::NamesIn(folder.Path()).size(), 3u);
}

TEST_F(BatchLocks, NameNoFilesButSessions) {
    const VObj::CUnicodeString document = folder / u"document";
    FileSystem::MakeDir(document);
    Tests::WriteText(folder / u"x.loc", "somebody's");
    const CBatchPlace inner = PlaceIn(document);
    CBatchLocks locks(inner);
    locks.OpenSession();
    VObj::CMemoryFile stored(
        Tests::Bytes("00 00010000 01000000  01000000"
                     "07000000 04'../x' 01'u' 01'w' 0100000000000000"
                     "00000000  00 00 00 0000000000000000"));
    stored.SetLength(1 + 256);
    EXPECT_THAT(Read(locks, stored), ElementsAre(7));
    EXPECT_EQ(locks.GetLockRecord(CPageId{7}).User().userName, u"u");
    locks.RemoveStaleLocks();
    EXPECT_FALSE(locks.IsLocked(CPageId{7}));
    EXPECT_TRUE(FileSystem::AccessFile(folder / u"x.loc"));
}

TEST_F(BatchLocks, NeedNoFilesWhenNobodyElseIsThere) {
    const Tests::CTestFolder otherFolder;
    CBatchPlace single = PlaceIn(otherFolder.Path());
    single.settings.flags.Add(TDocumentSettingsFlag::SingleUser);
    CBatchLocks locks(single);
    locks.OpenSession();
    EXPECT_TRUE(locks.IsSessionLockFileValid());
    first.AddLock(page);
    Write(first);
    Read(locks);
    locks.RemoveStaleLocks();
    EXPECT_FALSE(locks.IsLocked(page));
    EXPECT_THAT(Tests::NamesIn(otherFolder.Path()), IsEmpty());

    single.settings.flags = {};
    EXPECT_FALSE(locks.IsSessionLockFileValid());
    locks.UpdateSessionLockFile();
    EXPECT_TRUE(locks.IsSessionLockFileValid());
}

TEST_F(BatchLocks, SurviveDamage) {
    for (const CBatchLockKey& key : {CBatchLockKey(page), CBatchLockKey(CPageId{2}), image, data}) {
        first.AddLock(key);
    }
    Write(first);
    VObj::CBytes stored = header.Detach();
    const std::size_t used = 500;
    CBatchPlace single = place;
    single.settings.flags.Add(TDocumentSettingsFlag::SingleUser);
    const auto load = [&](CArchive& archive) {
        CBatchLocks locks(single);
        locks.OpenSession();
        locks.Serialize(archive);
        locks.ForgetFile();
        VObj::CMemoryFile file;
        Write(locks, file);
    };
    Tests::ExpectSurvivesDamage(stored, load, used);
}

}  // namespace
