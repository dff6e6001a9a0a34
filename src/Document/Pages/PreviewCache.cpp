#include "Document/Pages/PreviewCache.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

VObj::COptional<CPagePreview> CPreviewCache::Get(CPageId page) {
    NotBuiltYet();
}

void CPreviewCache::Put(CPageId page, CPagePreview preview) {
    NotBuiltYet();
}

bool CPreviewCache::Remove(CPageId page) {
    NotBuiltYet();
}

}  // namespace Kavari
