#include "Document/Page/BatchPageStorageAuxData.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

void CBatchPageStorageAuxData::SetAuxData(VObj::CPtr<CBufferedObject> documentPart,
                                          VObj::CPtr<CBufferedObject> pagePart) {
    NotBuiltYet();
}

void CBatchPageStorageAuxData::SetPageAuxData(VObj::CPtr<CBufferedObject> pagePart) {
    NotBuiltYet();
}

void CBatchPageStorageAuxData::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

void SerializeBufferedObjectRef(VObj::CArchive& archive, VObj::CPtr<CBufferedObject>& object) {
    NotBuiltYet();
}

}  // namespace Kavari
