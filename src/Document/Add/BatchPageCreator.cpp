/*
 * Gives each new page the number after the last one created; the first goes before the chosen
 * page, at the fixed number or at the end. CreatePage uses a free number as it is and calls
 * Reserve only when the place is taken. Reserve notes which pages moved and how many numbers are
 * free, and GiveNumbersBack, which the destructor calls too, moves those pages back by what is
 * left.
 */
#include "Document/Add/BatchPageCreator.h"

#include "Document/Batch/BatchLock.h"
#include "Document/Pages/BatchPages.h"

namespace Kavari {

CBatchPageCreator::~CBatchPageCreator() {
    if (freeNumbers > 0 && document.IsOpen()) {
        VObj::WarnAndContinue([this] { GiveNumbersBack(); });
    }
}

void CBatchPageCreator::SetInsertBefore(const IDocumentPage* page) {
    VObj::Verify(page == nullptr || page->IsDeleted() || &page->GetDocument() == &document);
    nextPage = VObj::CPtr<const IDocumentPage>(page);
}

VObj::CPtr<CBatchPage> CBatchPageCreator::CreatePage(const CPageCreateData& data) {
    const auto isTaken = [this](const VObj::COptional<int32_t>& number) {
        return number && document.Pages().FindPage(*number);
    };
    VObj::COptional<int32_t> number = FindPlace();
    if (isTaken(number)) {
        // What is left of the free numbers no longer lies where the next page goes. Giving it back
        // can change indexes, so the place is sought again.
        GiveNumbersBack();
        number = FindPlace();
    }
    if (isTaken(number)) {
        Reserve(*number);
    }
    VObj::CPtr<CBatchPage> page = document.Pages().CreatePage(number, data);
    created.push_back(page);
    freeNumbers = std::max(freeNumbers - 1, 0);
    expectedCount = std::max(expectedCount - 1, 1);
    return page;
}

/// The number for the next page, or none for the end.
VObj::COptional<int32_t> CBatchPageCreator::FindPlace() {
    while (!created.empty() && created.back()->IsDeleted()) {
        created.pop_back();
    }
    if (!created.empty()) {
        return created.back()->GetIndex() + 1;
    }
    return nextPage && !nextPage->IsDeleted() ? nextPage->GetIndex() : firstNumber;
}

void CBatchPageCreator::Reserve(int32_t number) {
    const CBatchPagesArray& pages = document.Pages().GetPages();
    VObj::CArray<int32_t> numbers;
    std::ranges::transform(pages, std::back_inserter(numbers), [](const auto& page) { return page->GetIndex(); });
    document.Pages().ReserveNumbers(number, expectedCount);
    for (std::size_t i = 0; i < pages.size(); ++i) {
        // Only pages whose number really changed are noted, as only they may be moved back.
        if (pages[i]->GetIndex() != numbers[i]) {
            moved.push_back(pages[i]);
        }
    }
    freeNumbers = expectedCount;
}

void CBatchPageCreator::GiveNumbersBack() {
    // Cleared before anything can fail, so the same numbers are not given back twice.
    const int32_t count = std::exchange(freeNumbers, 0);
    CBatchPagesArray pages = std::exchange(moved, {});
    if (count == 0) {
        return;
    }
    CBatchLock lock(document);
    RemoveDeletedPages(pages);
    VObj::CArray<CPageNewNumber> numbers;
    for (const auto& page : pages) {
        // With 5 reserved and 3 used, 2 are left, and a page at 12 goes to 10.
        numbers.push_back({page, page->GetIndex() - count});
    }
    // Others may have used them meanwhile.
    VObj::Swallow<VObj::CCheckException>([&] { document.Pages().RenumberPages(numbers); });
    lock.Unlock();
}

}  // namespace Kavari
