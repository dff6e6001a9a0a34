#include "Document/Pages/StoragesGroupRenamer.h"

#include "Document/Batch/BatchLock.h"
#include "support/Documents.h"
#include "support/Files.h"

#include <gmock/gmock.h>

#include <random>

namespace {

using namespace Kavari;

constexpr CPageId Temporary{0xFFFFFFFE};

std::string Order(const std::map<uint32_t, uint32_t>& moves) {
    std::map<CPageId, CPageId> wanted;
    for (const auto& [from, to] : moves) {
        wanted[{from}] = {to};
    }
    const auto name = [](CPageId id) { return id == Temporary ? "t" : std::to_string(id.value); };
    std::string text;
    for (const auto& [from, to] : OrderStorageMoves(wanted, Temporary)) {
        text += (text.empty() ? "" : " ") + name(from) + ">" + name(to);
    }
    return text;
}

TEST(StoragesGroupRenamer, NeverMovesToWhereDataAre) {
    EXPECT_EQ(Order({}), "");
    EXPECT_EQ(Order({{7, 7}}), "");
    EXPECT_EQ(Order({{3, 5}, {5, 9}}), "5>9 3>5");
    EXPECT_EQ(Order({{2, 4}, {4, 2}}), "2>t 4>2 t>4");
    EXPECT_EQ(Order({{1, 2}, {2, 3}, {3, 1}, {5, 4}}), "1>t 3>1 2>3 t>2 5>4");

    std::minstd_rand random;
    for (int round = 0; round < 200; ++round) {
        std::vector<uint32_t> ids(12);
        std::iota(ids.begin(), ids.end(), 0U);
        std::vector<uint32_t> targets = ids;
        std::ranges::shuffle(ids, random);
        std::ranges::shuffle(targets, random);
        std::map<CPageId, CPageId> moves;
        std::map<CPageId, CPageId> places;  // what lies where
        for (std::size_t i = 0; i < 8; ++i) {
            moves[{ids[i]}] = {targets[i]};
            places[{ids[i]}] = {ids[i]};
        }
        for (const auto& [from, to] : OrderStorageMoves(moves, Temporary)) {
            auto data = places.extract(from);
            ASSERT_TRUE(data);
            data.key() = to;
            ASSERT_TRUE(places.insert(std::move(data)).inserted);
        }
        for (const auto& [from, to] : moves) {
            EXPECT_EQ(places.at(to), from);
        }
    }
}

TEST(StoragesGroupRenamer, ExchangesPages) {
    const Tests::CTestFolder folder;
    const auto document = Tests::CreateDocument(folder / u"document");
    for (const char16_t* const label : {u"a", u"b"}) {
        const auto page = Tests::AddPage(*document);
        Tests::SetLabel(page, label);
        page->GetDataStorage().SaveRestoreAttributes(page->GetAttributes());
    }
    CBatchLock lock(*document);
    CStoragesGroupRenamer renamer(*document);
    renamer.Add({0}, {1});
    renamer.Add({1}, {0});
    renamer.Run();
    lock.Unlock();
    const auto& pages = document->Pages().GetPages();
    EXPECT_EQ(pages[0]->GetLabel() + pages[1]->GetLabel(), u"ba");
    EXPECT_EQ(pages[0]->GetDataStorage().LoadRestoreAttributes().label, u"b");
    EXPECT_EQ(pages[1]->GetDataStorage().LoadRestoreAttributes().label, u"a");
}

TEST(StoragesGroupRenamer, TakesEachIdOnce) {
    const auto document = Tests::MakeDocument();
    CStoragesGroupRenamer renamer(*document);
    renamer.Add({1}, {3});
    EXPECT_THROW(renamer.Add({2}, {3}), VObj::CUserException);
    EXPECT_THROW(renamer.Add({1}, {4}), VObj::CUserException);
}

}  // namespace
