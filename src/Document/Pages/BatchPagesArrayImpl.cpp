#include "Document/Pages/BatchPagesArrayImpl.h"

#include <Kavari/IDocument.h>

#include <algorithm>
#include <map>

namespace Kavari {

void CBatchPagesArrayImpl::SetPages(const CDocumentPagesArray& pages) {
    std::ranges::transform(pages, std::back_inserter(ids), [](const auto& page) { return page->GetId(); });
}

CDocumentPagesArray CBatchPagesArrayImpl::GetPages(IDocument& document) const {
    std::map<CPageId, VObj::CPtr<IDocumentPage>> pagesById;
    for (const auto& page : document.GetPages().GetAllPages()) {
        pagesById.emplace(page->GetId(), page);
    }
    CDocumentPagesArray pages;
    for (const CPageId id : ids) {
        const auto page = pagesById.find(id);
        VObj::Verify(page != pagesById.end());
        pages.push_back(page->second);
    }
    return pages;
}

}  // namespace Kavari
