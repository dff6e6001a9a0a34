#include "Document/Pages/PageArrays.h"
#include "Document/NotBuiltYet.h"
#include "Document/Page/BatchPage.h"

namespace Kavari {

CBatchPagesArray MakeBatchPagesArray(const CDocumentPagesArray& pages) {
    NotBuiltYet();
}

CDocumentPagesArray MakeDocumentPagesArray(const CBatchPagesArray& pages) {
    NotBuiltYet();
}

}  // namespace Kavari
