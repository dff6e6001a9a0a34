#include "Foundation/Tools/BusyFiles.h"
#include "support/Expect.h"
#include "support/Files.h"

namespace VeskTools {
namespace {

using testing::ElementsAre;
using VObj::EOpen;

std::vector<int32_t> Waits(CWaitTimeSource& source, int count) {
    std::vector<int32_t> waits;
    while (count-- > 0) {
        waits.push_back(source.GetNextWaitTime());
    }
    return waits;
}

TEST(WaitTimeSource, PausesGrowToTheMaximum) {
    CWaitTimeSource second(CWaitTimeSource::NoTimeout, 100, 1000);
    EXPECT_THAT(Waits(second, 6), ElementsAre(100, 150, 251, 453, 554, 554));
    CWaitTimeSource four(CWaitTimeSource::NoTimeout, 100, 4000);
    EXPECT_THAT(Waits(four, 8), ElementsAre(100, 150, 251, 453, 856, 1662, 2065, 2065));
    CWaitTimeSource nothing(10, 0, 0);
    EXPECT_THAT(Waits(nothing, 3), ElementsAre(1, 1, 1));
    EXPECT_INTERNAL_ERROR(CWaitTimeSource(-2, 0, 0));
    EXPECT_INTERNAL_ERROR(CWaitTimeSource(0, 2, 1));
}

/// Notes what it is told, and lets go of the file or gives up at the wait asked for.
struct CJournal final : IBusyFileCallback {
    bool OnWait(int32_t milliseconds) override {
        waits.push_back(milliseconds);
        total += milliseconds;
        if (waits.size() == freeAt) {
            holder.Close();
        }
        return waits.size() != giveUpAt;
    }
    void OnBeginWaiting() override { ++begun; }
    void OnEndWaiting() override { ++ended; }

    std::vector<int32_t> waits;
    int32_t total = 0;
    int begun = 0;
    int ended = 0;
    std::size_t freeAt = 0;
    std::size_t giveUpAt = 0;
    VObj::CFile holder;
};

class BusyFiles : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CUnicodeString path = folder / u"file";
    CJournal journal;
    VObj::CFile file;
};

TEST_F(BusyFiles, OpensAFileAsSoonAsItIsFree) {
    journal.holder.Open(path, EOpen::Create);
    journal.freeAt = 2;
    CBusyFileAccessSettings settings(1000, &journal);
    OpenBusyFile(settings, file, path, EOpen::Update);
    EXPECT_TRUE(file.IsOpen());
    EXPECT_EQ(settings.attempts, 3);
    EXPECT_THAT(journal.waits, ElementsAre(100, 150));
    EXPECT_EQ(journal.begun, 1);
    EXPECT_EQ(journal.ended, 1);

    file.Close();
    RemoveBusyFile(settings, path);
    EXPECT_EQ(settings.attempts, 1);
    EXPECT_EQ(journal.begun, 2);
    EXPECT_FALSE(VObj::FileSystem::AccessFile(path));
}

TEST_F(BusyFiles, GivesUpWhenTheTimeIsUpOrTheCallbackSaysSo) {
    journal.holder.Open(path, EOpen::Create);
    struct {
        int32_t timeout;
        std::size_t giveUpAt;
        int32_t attempts;
        int32_t total;
    } const cases[] = {{1000, 0, 6, 1508}, {10000, 0, 11, 11732}, {0, 0, 1, 0}, {1000, 2, 2, 250}};
    for (const auto& expected : cases) {
        journal.waits.clear();
        journal.total = 0;
        journal.giveUpAt = expected.giveUpAt;
        CBusyFileAccessSettings settings(expected.timeout, &journal);
        EXPECT_EQ(OpenBusyFileNoThrow(settings, file, path, EOpen::Update), VObj::OsError::SharingViolation);
        EXPECT_EQ(settings.attempts, expected.attempts);
        EXPECT_EQ(journal.total, expected.total);
    }
    CBusyFileAccessSettings once(0);
    EXPECT_THROW(OpenBusyFile(once, file, path, EOpen::Read), VObj::CFileException);
    EXPECT_THROW(RemoveBusyFile(once, path), VObj::CFileException);
    EXPECT_FALSE(TryOpenBusyFile(once, file, path, EOpen::Read));
    EXPECT_EQ(journal.begun, journal.ended);
}

TEST_F(BusyFiles, RaisesOtherFailuresAtOnce) {
    CBusyFileAccessSettings settings(1000, &journal);
    EXPECT_THROW(TryOpenBusyFile(settings, file, path, EOpen::Update), VObj::CFileException);
    EXPECT_EQ(settings.attempts, 1);
    EXPECT_EQ(journal.ended, 1);
    EXPECT_THAT(journal.waits, ElementsAre());
}

}  // namespace
}  // namespace VeskTools
