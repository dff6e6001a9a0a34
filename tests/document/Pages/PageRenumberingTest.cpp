#include "Document/Pages/PageRenumbering.h"

#include "Foundation/Messages.h"
#include "support/Expect.h"

#include <functional>

namespace {

using namespace Kavari;
using CNumbers = std::vector<int32_t>;
using CPlan = std::function<CPageNumbers(const CPageNumbersManager&)>;

/// The first page has id 1.
CPageNumbersManager PagesWith(const CNumbers& numbers) {
    CPageNumbersManager pages;
    for (uint32_t i = 0; i < numbers.size(); ++i) {
        pages.AddPage({i + 1}, numbers[i]);
    }
    return pages;
}

CPlan Renumber(std::vector<std::pair<uint32_t, int32_t>> wanted) {
    return [=](const CPageNumbersManager& pages) {
        std::vector<std::pair<CPageId, int32_t>> numbers;
        for (const auto& [id, number] : wanted) {
            numbers.emplace_back(CPageId{id}, number);
        }
        return PlanRenumbering(pages, numbers);
    };
}
CPlan Move(std::set<uint32_t> ids, VObj::COptional<uint32_t> behind = {}) {
    return [=](const CPageNumbersManager& pages) {
        std::set<CPageId> moved;
        for (const uint32_t id : ids) {
            moved.insert({id});
        }
        return PlanMove(pages, moved, behind ? VObj::COptional<CPageId>(CPageId{*behind}) : std::nullopt);
    };
}
CPlan Reserve(int32_t first, int32_t count) {
    return [=](const CPageNumbersManager& pages) { return PlanReservation(pages, first, count); };
}

TEST(PageRenumbering, GivesNewNumbers) {
    const struct {
        const char* what;
        CNumbers before;
        CPlan plan;
        CNumbers after;
    } cases[] = {
        {"two pages swap", {1, 2}, Renumber({{1, 2}, {2, 1}}), {2, 1}},
        {"a cycle of three and a chain",
         {1, 2, 3, 4, 5},
         Renumber({{1, 2}, {2, 3}, {3, 1}, {4, 5}, {5, 9}}),
         {2, 3, 1, 5, 9}},
        {"last behind first", {1, 2, 3}, Move({3}, 1), {1, 3, 2}},
        {"first to the front", {1, 2, 3}, Move({1}), {1, 2, 3}},
        {"only pages in the way move", {1, 2, 5}, Move({3}, 1), {1, 3, 2}},
        {"several, which keep their order", {1, 2, 3, 4, 9}, Move({1, 3}, 4), {5, 2, 6, 4, 9}},
        {"behind one of them", {1, 2, 3, 4}, Move({2, 4}, 4), {1, 4, 3, 5}},
        {"the first behind itself", {1, 2, 3}, Move({1}, 1), {1, 2, 3}},
        {"all, to close gaps", {7, 1, 3}, Move({1, 2, 3}), {3, 1, 2}},
        {"room before others", {1, 2, 3, 4, 5}, Reserve(3, 2), {1, 2, 5, 6, 7}},
        {"gaps take up the move", {1, 2, 9}, Reserve(2, 3), {1, 5, 9}},
        {"room behind all", {1, 2, 3}, Reserve(4, 1), {1, 2, 3}},
        {"more room than there are numbers, behind all", {1, 2, 3}, Reserve(4, 2'147'483'647), {1, 2, 3}},
    };
    for (const auto& [what, before, plan, after] : cases) {
        SCOPED_TRACE(what);
        CPageNumbersManager pages = PagesWith(before);
        const CPageNumbers newNumbers = plan(pages);
        for (const auto& [page, number] : newNumbers) {
            EXPECT_NE(number, pages.GetPageNumber(page)) << "page " << page.value;
        }
        pages.SetNumbers(newNumbers);
        CNumbers numbers;
        for (uint32_t id = 1; id <= before.size(); ++id) {
            numbers.push_back(pages.GetPageNumber({id}));
        }
        EXPECT_EQ(numbers, after);
    }
}

TEST(PageRenumbering, RefusesNumbersThatCannotBe) {
    const CPageNumbersManager pages = PagesWith({1, 2, 3, 99'999'999});
    EXPECT_RAISES(Renumber({{1, 0}})(pages), ERR_KV_INVALID_NEW_PAGE_NUMBER);
    EXPECT_RAISES(Renumber({{1, 100'000'000}})(pages), ERR_KV_INVALID_NEW_PAGE_NUMBER);
    EXPECT_RAISES(Move({1}, 4)(pages), ERR_KV_INVALID_NEW_PAGE_NUMBER);
    EXPECT_RAISES(Reserve(3, 2'147'483'647)(pages), ERR_KV_INVALID_NEW_PAGE_NUMBER);
    EXPECT_RAISES(Renumber({{1, 3}})(pages), ERR_KV_CANT_RENUMBER_PAGES);
    EXPECT_RAISES(Renumber({{1, 3}, {3, 3}})(pages), ERR_KV_CANT_RENUMBER_PAGES);
    EXPECT_RAISES(Renumber({{1, 7}, {2, 7}})(pages), ERR_KV_CANT_RENUMBER_PAGES);
    EXPECT_INTERNAL_ERROR(Renumber({{1, 7}, {1, 8}})(pages));
    EXPECT_INTERNAL_ERROR(Renumber({{9, 7}})(pages));
}

}  // namespace
