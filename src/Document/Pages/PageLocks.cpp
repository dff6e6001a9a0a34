#include "Document/Pages/PageLocks.h"
#include "Document/NotBuiltYet.h"
#include "Document/Page/BatchPage.h"

namespace Kavari {

CBatchPagesLock::CBatchPagesLock(CBatchPage& page) {
    NotBuiltYet();
}

CBatchPagesLock::~CBatchPagesLock() {
    NotBuiltYet();
}

void CBatchPagesLock::AddPages(const CBatchPagesArray& pages) {
    NotBuiltYet();
}

void CBatchPagesLock::ReleasePages(const CBatchPagesArray& pages) {
    NotBuiltYet();
}

void CBatchPagesLock::Release() {
    NotBuiltYet();
}

bool CBatchPagesLock::Contains(const CBatchPage& page) const {
    NotBuiltYet();
}

CDocumentPageLock::~CDocumentPageLock() {
    NotBuiltYet();
}

void CDocumentPageLock::AddPages(const CDocumentPagesArray& pages) {
    NotBuiltYet();
}

}  // namespace Kavari
