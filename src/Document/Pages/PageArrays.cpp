#include "Document/Pages/PageArrays.h"

#include "Document/Page/BatchPage.h"

namespace Kavari {

CBatchPage& AsBatchPage(const IDocumentPage& page) {
    auto* const own = dynamic_cast<const CBatchPage*>(&page);
    VObj::Verify(own != nullptr);
    return const_cast<CBatchPage&>(*own);
}

CBatchPagesArray MakeBatchPagesArray(const CDocumentPagesArray& pages) {
    CBatchPagesArray ownPages;
    ownPages.reserve(pages.size());
    for (const auto& page : pages) {
        ownPages.push_back(VObj::As<CBatchPage>(page));
        VObj::Verify(ownPages.back() != nullptr);
    }
    return ownPages;
}

CDocumentPagesArray MakeDocumentPagesArray(const CBatchPagesArray& pages) {
    return CDocumentPagesArray(pages.begin(), pages.end());
}

}  // namespace Kavari
