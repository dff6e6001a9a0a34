#pragma once

#include <Kavari/IDocumentPages.h>

#include <algorithm>
#include <functional>

/// Lists of pages. Where a list stands for a set it is in the order of the objects' addresses, which says nothing
/// beyond "the same page".
namespace Kavari {

class CBatchPage;
using CBatchPagesArray = VObj::CArray<VObj::CPtr<CBatchPage>>;

/// The page as this library knows it. One that is not of this library is an internal error.
CBatchPage& AsBatchPage(const IDocumentPage& page);
/// The same pages as this library knows them. A null one, or one that is not of this library, is an internal error.
CBatchPagesArray MakeBatchPagesArray(const CDocumentPagesArray& pages);
CDocumentPagesArray MakeDocumentPagesArray(const CBatchPagesArray& pages);

template <class Page>
using TPagesArray = VObj::CArray<VObj::CPtr<Page>>;

template <class Page>
bool HasDeletedPages(const TPagesArray<Page>& pages) {
    return std::ranges::any_of(pages, [](const auto& page) { return page->IsDeleted(); });
}
template <class Page>
void RemoveDeletedPages(TPagesArray<Page>& pages) {
    std::erase_if(pages, [](const auto& page) { return page->IsDeleted(); });
}

template <class Page>
void SortPagesByIdentity(TPagesArray<Page>& pages) {
    std::ranges::sort(pages, std::less<const Page*>(), [](const auto& page) { return page.Get(); });
}
/// The order that users see.
template <class Page>
void SortPagesByNumber(TPagesArray<Page>& pages) {
    std::ranges::sort(pages, std::less<int32_t>(), [](const auto& page) { return page->GetIndex(); });
}

/// Makes a set of the list.
template <class Page>
void RemoveDuplicatePages(TPagesArray<Page>& pages) {
    SortPagesByIdentity(pages);
    const auto repeated = std::ranges::unique(pages);
    pages.erase(repeated.begin(), repeated.end());
}
/// Makes a set of the list and answers how often each page was in it.
template <class Page>
VObj::CArray<int32_t> SortAndCount(TPagesArray<Page>& pages) {
    SortPagesByIdentity(pages);
    VObj::CArray<int32_t> counts;
    for (auto page = pages.begin(); page != pages.end();) {
        const auto next = std::find_if(page, pages.end(), [&](const auto& other) { return other != *page; });
        counts.push_back(static_cast<int32_t>(next - page));
        page = next;
    }
    const auto repeated = std::ranges::unique(pages);
    pages.erase(repeated.begin(), repeated.end());
    return counts;
}
template <class Page>
bool IsPageInSet(const TPagesArray<Page>& set, const Page& page) {
    return std::ranges::binary_search(set, &page, std::less<const Page*>(),
                                      [](const auto& held) { return held.Get(); });
}
/// Makes a set of the list, without the pages of the other set.
template <class Page>
void RemovePagesIn(TPagesArray<Page>& pages, const TPagesArray<Page>& others) {
    RemoveDuplicatePages(pages);
    std::erase_if(pages, [&](const auto& page) { return IsPageInSet(others, *page); });
}

}  // namespace Kavari
