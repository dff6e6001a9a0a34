/// The stored form: version 0, the part of the document, the part of the page; each an object or none.

#include "Document/Page/BatchPageStorageAuxData.h"

namespace Kavari {

void CBatchPageStorageAuxData::SetAuxData(VObj::CPtr<CBufferedObject> documentPart,
                                          VObj::CPtr<CBufferedObject> pagePart) {
    documentAuxData = std::move(documentPart);
    pageAuxData = std::move(pagePart);
}

void CBatchPageStorageAuxData::SetPageAuxData(VObj::CPtr<CBufferedObject> pagePart) {
    pageAuxData = std::move(pagePart);
}

void CBatchPageStorageAuxData::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    SerializeBufferedObjectRef(archive, documentAuxData);
    SerializeBufferedObjectRef(archive, pageAuxData);
}

void SerializeBufferedObjectRef(VObj::CArchive& archive, VObj::CPtr<CBufferedObject>& object) {
    archive.Serialize(object);
}

}  // namespace Kavari
