#include "Document/Pages/PageArrays.h"

#include "Document/Page/BatchPage.h"

namespace Kavari {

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
