#include "Document/Pages/PageNumbersManager.h"

#include "support/Bytes.h"
#include "support/Damage.h"
#include "support/Expect.h"
#include "support/Files.h"

#include <VObj/Files/SystemCalls.h>

#include <random>

namespace {

using namespace Kavari;
using testing::IsEmpty;
using VObj::CArchive;

/// Of all that a session does with the table.
class PageNumbersManager : public testing::Test {
protected:
    VObj::CMemoryFile header;

    static CPageNumbers NumbersOf(const CPageNumbersManager& manager) {
        CPageNumbers numbers;
        for (const auto& [number, page] : manager.GetPagesByNumber()) {
            EXPECT_EQ(manager.GetPageNumber(page), number);
            numbers.emplace(page, number);
        }
        EXPECT_EQ(manager.GetCount(), static_cast<int32_t>(numbers.size()));
        return numbers;
    }

    static void Write(CPageNumbersManager& manager, VObj::CBaseFile& file) {
        file.Seek(0);
        CArchive archive(file, CArchive::EDirection::Storing);
        manager.Serialize(archive);
        archive.Store(whatFollows);
        archive.Close();
    }
    static VObj::CArray<CPageId> Read(CPageNumbersManager& manager, VObj::CBaseFile& file) {
        file.Seek(0);
        CArchive archive(file, CArchive::EDirection::Loading);
        VObj::CArray<CPageId> renumbered = manager.Serialize(archive);
        EXPECT_EQ(archive.Load<int32_t>(), whatFollows);
        return renumbered;
    }

private:
    static constexpr int32_t whatFollows = 12345;
};

TEST_F(PageNumbersManager, HandsOutIdsOnlyOnce) {
    CPageNumbersManager manager;
    manager.AddPage({5}, 3);
    manager.AddPage({2}, 7);
    EXPECT_EQ(manager.GetNextId(), CPageId{6});
    EXPECT_EQ(manager.GetLastPageNumber(), 7);
    manager.ChangeIds({{{5}, {10}}, {{2}, {5}}});
    EXPECT_EQ(NumbersOf(manager), (CPageNumbers{{{10}, 3}, {{5}, 7}}));
    manager.RemovePage({5});
    EXPECT_EQ(manager.GetLastPageNumber(), 3);
    manager.RemovePage({10});
    EXPECT_EQ(manager.GetLastPageNumber(), 0);
    EXPECT_EQ(manager.GetNextId(), CPageId{11});
}

TEST_F(PageNumbersManager, RefusedChangesChangeNothing) {
    CPageNumbersManager manager;
    const CPageNumbers numbers{{{1}, 1}, {{2}, 2}, {{3}, 3}};
    for (const auto& [page, number] : numbers) {
        manager.AddPage(page, number);
    }
    EXPECT_INTERNAL_ERROR(manager.AddPage({1}, 4));
    EXPECT_INTERNAL_ERROR(manager.AddPage({4}, 1));
    EXPECT_INTERNAL_ERROR(manager.AddPage({2147483647}, 4));
    EXPECT_INTERNAL_ERROR(manager.SetNumbers({{{1}, 4}, {{2}, 3}}));
    EXPECT_INTERNAL_ERROR(manager.ChangeIds({{{1}, {9}}, {{2}, {3}}}));
    EXPECT_INTERNAL_ERROR(manager.RemovePage({9}));
    EXPECT_EQ(NumbersOf(manager), numbers);
    EXPECT_EQ(manager.GetNextId(), CPageId{4});
}

void ChangeAtRandom(CPageNumbersManager& manager, CPageNumbers& expected, std::mt19937& random) {
    const auto any = [&] { return *std::next(expected.begin(), static_cast<int>(random() % expected.size())); };
    const auto kind = expected.size() < 2 ? 0 : random() % 8;
    if (kind < 4) {
        const CPageId page = manager.GetNextId();
        const int32_t number = manager.GetLastPageNumber() + 1 + static_cast<int32_t>(random() % 3);
        manager.AddPage(page, number);
        expected.emplace(page, number);
    } else if (kind < 6) {
        const CPageId page = any().first;
        manager.RemovePage(page);
        expected.erase(page);
    } else if (kind == 6) {
        const auto [page, number] = any();
        const auto [otherPage, otherNumber] = any();
        const CPageNumbers swapped{{page, otherNumber}, {otherPage, number}};
        manager.SetNumbers(swapped);
        for (const auto& [swappedPage, newNumber] : swapped) {
            expected[swappedPage] = newNumber;
        }
    } else {
        const auto [page, number] = any();
        const CPageId newId = manager.GetNextId();
        manager.ChangeIds({{page, newId}});
        expected.erase(page);
        expected.emplace(newId, number);
    }
}

TEST_F(PageNumbersManager, SessionsTakeTurns) {
    std::mt19937 random(3);
    CPageNumbersManager sessions[2];
    CPageNumbers expected;
    for (std::size_t turn = 0; turn < 1000 && !HasFailure(); ++turn) {
        SCOPED_TRACE(turn);
        CPageNumbersManager& writer = sessions[turn % 2];
        CPageNumbersManager& reader = sessions[1 - turn % 2];
        const CPageNumbers before = expected;
        for (auto changes = random() % 5; changes > 0; --changes) {
            ChangeAtRandom(writer, expected, random);
        }
        if (turn % 50 == 0) {
            writer.ForgetFile();
        }
        Write(writer, header);

        VObj::CArray<CPageId> renumbered;
        for (const auto& [page, number] : before) {
            if (expected.contains(page) && expected[page] != number) {
                renumbered.push_back(page);
            }
        }
        EXPECT_THAT(Read(reader, header), testing::UnorderedElementsAreArray(renumbered));
        EXPECT_EQ(NumbersOf(reader), expected);
        EXPECT_EQ(reader.GetNextId(), writer.GetNextId());
        EXPECT_THAT(Read(reader, header), IsEmpty());
    }
}

TEST_F(PageNumbersManager, GoesBackToWhatIsStored) {
    CPageNumbersManager manager;
    manager.AddPage({0}, 1);
    Write(manager, header);
    manager.AddPage({1}, 2);
    manager.SetNumbers({{{0}, 5}});
    manager.ForgetFile();
    EXPECT_THAT(Read(manager, header), testing::ElementsAre(CPageId{0}));
    EXPECT_EQ(NumbersOf(manager), (CPageNumbers{{{0}, 1}}));
    EXPECT_EQ(manager.GetNextId(), CPageId{1});
}

TEST_F(PageNumbersManager, WritesOnlyWhatChanged) {
    static std::size_t written = 0;
    VObj::SystemCalls::SetFaults([](std::size_t& count) {
        written += count;
        return 0;
    });
    const VObj::CRollback restoring([] { VObj::SystemCalls::SetFaults(nullptr); });
    const Tests::CTestFolder folder;
    VObj::CFile file(folder / u"header", VObj::EOpen::Create);
    CPageNumbersManager manager;
    for (int32_t number = 1; number <= 2000; ++number) {
        written = 0;
        manager.AddPage(manager.GetNextId(), number);
        Write(manager, file);
        EXPECT_LT(written, 100);
    }
}

TEST_F(PageNumbersManager, RefusesWhatContradictsItself) {
    const auto stored = [](const std::string& table) { return Tests::Bytes("00 20000000 01000000" + table); };
    CPageNumbersManager manager;
    manager.AddPage({1}, 5);
    manager.AddPage({2}, 4);
    EXPECT_EQ(Tests::Stored(manager), stored("03000000 02000000 01000000 05000000 02000000 04000000"));
    Tests::ExpectSurvivesDamage(manager);

    for (const char* table : {
             "03000000 02000000 01000000 00000000 02000000 04000000",  // number 0
             "03000000 02000000 01000000 00E1F505 02000000 04000000",  // number 100000000
             "03000000 02000000 01000000 04000000 02000000 04000000",  // one number twice
             "03000000 02000000 02000000 05000000 02000000 04000000",  // one page twice
             "02000000 02000000 01000000 05000000 02000000 04000000",  // next id in use
             "00000080 02000000 01000000 05000000 02000000 04000000",  // next id too high
             "03000000 03000000 01000000 05000000 02000000 04000000",  // more than there are
             "03000000 FFFFFFFF 01000000 05000000 02000000 04000000",
         }) {
        SCOPED_TRACE(table);
        VObj::CMemoryFile file(stored(table));
        CArchive archive(file, CArchive::EDirection::Loading);
        manager.ForgetFile();
        EXPECT_RAISES(manager.Serialize(archive), VObj::ERR_BAD_ARCHIVE);
        EXPECT_EQ(NumbersOf(manager), (CPageNumbers{{{1}, 5}, {{2}, 4}}));
        EXPECT_EQ(manager.GetNextId(), CPageId{3});
    }
}

}  // namespace
