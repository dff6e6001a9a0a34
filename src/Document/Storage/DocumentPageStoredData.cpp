/// The stored form:
///
///     version      2
///     old bits     optional set of 32 places
///     region       object or none, from version 2 on

#include "Document/Storage/DocumentPageStoredData.h"

#include <VObj/Archive/Archive.h>

namespace Kavari {

void CDocumentPageStoredData::SetObject(const Image::IRegion* newRegion) {
    region = newRegion != nullptr ? newRegion->Copy() : nullptr;
}

void CDocumentPageStoredData::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(2);
    archive.Serialize(set);
    if (version >= 2) {
        archive.Serialize(region);
    } else {
        region = nullptr;
    }
}

}  // namespace Kavari
