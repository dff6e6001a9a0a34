/*
 * Works out new page numbers from the present table, in the form that SetNumbers takes. PlanMove
 * lists the numbers it wants and leaves it to PlanRenumbering to drop unchanged ones and check the
 * rest. PlanReservation needs no such check, since its numbers rise by one.
 */
#include "Document/Pages/PageRenumbering.h"

#include "Foundation/Messages.h"

namespace Kavari {

using VObj::Verify;

void CheckPageNumber(int64_t number) {
    if (number < 1 || number > CPageNumbersManager::HighestNumber) {
        VObj::GenerateCheck(ERR_KV_INVALID_NEW_PAGE_NUMBER, VObj::UnicodeStr(number));
    }
}

CPageNumbers PlanRenumbering(const CPageNumbersManager& present,
                             std::span<const std::pair<CPageId, int32_t>> wantedNumbers) {
    CPageNumbers plan;
    for (const auto& [page, number] : wantedNumbers) {
        if (number != present.GetPageNumber(page)) {
            CheckPageNumber(number);
            Verify(plan.emplace(page, number).second);
        }
    }
    std::set<int32_t> taken;
    for (const auto& [page, number] : plan) {
        const auto holder = present.FindPage(number);
        // A number is free when its holder gets another one in the same plan: two pages may swap 1
        // and 2, but moving only the first to 2 is refused.
        const bool staysInUse = holder && !plan.contains(*holder);
        if (staysInUse || !taken.insert(number).second) {
            VObj::GenerateCheck(ERR_KV_CANT_RENUMBER_PAGES);
        }
    }
    return plan;
}

CPageNumbers PlanMove(const CPageNumbersManager& present, const std::set<CPageId>& moved,
                      const VObj::COptional<CPageId>& behind) {
    const auto& pages = present.GetPagesByNumber();
    const auto isMoved = [&](const auto& page) { return moved.contains(page->second); };
    // The first page after them.
    auto next = behind ? std::next(pages.find(present.GetPageNumber(*behind))) : pages.begin();
    while (next != pages.begin() && isMoved(std::prev(next))) {
        --next;
    }
    int32_t number = next != pages.begin() ? std::prev(next)->first + 1 : 1;

    VObj::CArray<std::pair<CPageId, int32_t>> wanted;
    for (auto page = pages.begin(); page != pages.end(); ++page) {
        if (isMoved(page)) {
            wanted.emplace_back(page->second, number++);
        }
    }
    // Pages are pushed up until one lies above the next free number. With A to D on 1 to 4, D put
    // behind A gets 2, then B gets 3 and C gets 4.
    for (; next != pages.end() && next->first <= number; ++next) {
        if (!isMoved(next)) {
            wanted.emplace_back(next->second, number++);
        }
    }
    return PlanRenumbering(present, wanted);
}

CPageNumbers PlanReservation(const CPageNumbersManager& present, int32_t first, int32_t count) {
    Verify(first >= 0 && count >= 0);
    const auto& pages = present.GetPagesByNumber();
    CPageNumbers plan;
    // The sum may not fit into 32 bits.
    int64_t number = int64_t{first} + count;
    // A gap ends the shifting. With pages on 3, 4, 6 and 9, reserving two numbers from 3 gives 5,
    // 6 and 7, and 9 stays.
    for (auto page = pages.lower_bound(first); page != pages.end() && page->first < number; ++page, ++number) {
        CheckPageNumber(number);
        plan.emplace(page->second, static_cast<int32_t>(number));
    }
    return plan;
}

}  // namespace Kavari
