#include "Document/Batch/PageLockTable.h"

#include <VObj/Files/MemoryFile.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

using namespace Kavari;

class PageLockTable : public testing::Test {
protected:
    VObj::CMemoryFile file;
    std::shared_ptr<const CBatchUser> lastUser;

    /// A holder whose stored form is as long as the session's number says.
    static CBatchEvent Holder(int session, int64_t time) {
        return {std::make_shared<CBatchUser>(CBatchUser{VObj::CUnicodeString(static_cast<std::size_t>(session), u'u'),
                                                        u"w", VObj::UnicodeStr(session)}),
                VObj::CTime{time}};
    }
    void Store(CPageLockTable& table, bool isWhole = false) {
        file.Seek(0);
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
        table.Store(archive, isWhole);
        archive.Close();
    }
    CPageLockTable::CDifference Load(CPageLockTable& table) {
        file.Seek(0);
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        return table.Load(archive, lastUser);
    }
};

TEST_F(PageLockTable, WritesOnlyWhatHasChanged) {
    CPageLockTable table;
    for (uint32_t page = 0; page < 1000; ++page) {
        table.Add({page}, Holder(5, 1));
    }
    Store(table, true);
    const VObj::CBytes before = file.Bytes();
    // Whoever wrote the whole table would bring this back.
    file.Seek(500);
    file.Write("other", 5);
    table.Add({5000}, Holder(7, 2));
    Store(table);
    EXPECT_EQ(std::string(file.Bytes().begin() + 500, file.Bytes().begin() + 505), "other");
    table.Remove({5000});
    table.Remove({999});
    table.Add({999}, Holder(5, 1));
    Store(table);
    file.Seek(500);
    file.Write(before.data() + 500, 5);
    EXPECT_TRUE(std::equal(before.begin(), before.end(), file.Bytes().begin()));
}

TEST_F(PageLockTable, IsTheSameForAll) {
    std::mt19937 random(1);
    std::map<CPageId, CBatchEvent> expected;
    CPageLockTable tables[3];
    Store(tables[0], true);
    for (int round = 0; round < 2000 && !HasFailure(); ++round) {
        CPageLockTable& table = tables[random() % std::size(tables)];
        std::map<CPageId, CBatchEvent> known;
        for (const auto& lock : table.GetLocks()) {
            known.emplace(lock.page, lock.holder);
        }
        const auto difference = Load(table);
        for (const auto& [page, holder] : difference.before) {
            EXPECT_TRUE(IsSameHolder(known.at(page), holder));
            known.erase(page);
        }
        known.insert(difference.after.begin(), difference.after.end());
        EXPECT_TRUE(std::ranges::equal(known, expected, [](const auto& a, const auto& b) {
            return a.first == b.first && IsSameHolder(a.second, b.second);
        })) << round;
        for (uint32_t change = random() % 5; change > 0; --change) {
            const CPageId page{static_cast<uint32_t>(random() % 40)};
            if (expected.erase(page) > 0) {
                table.Remove(page);
            } else {
                const CBatchEvent holder = Holder(static_cast<int>(random() % 4), round + 1);
                table.Add(page, holder);
                expected.emplace(page, holder);
            }
        }
        Store(table, random() % 20 == 0);
    }
}

}  // namespace
