#include "Document/Pages/BatchPagesArrayImpl.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

void CBatchPagesArrayImpl::SetPages(const CDocumentPagesArray& pages) {
    NotBuiltYet();
}

CDocumentPagesArray CBatchPagesArrayImpl::GetPages(IDocument& document) const {
    NotBuiltYet();
}

}  // namespace Kavari
