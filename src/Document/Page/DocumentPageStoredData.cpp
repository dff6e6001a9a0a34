#include "Document/Page/DocumentPageStoredData.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

void CDocumentPageStoredData::SetObject(const Image::IRegion* newRegion) {
    NotBuiltYet();
}

void CDocumentPageStoredData::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

}  // namespace Kavari
