/// The stored form:
///
///     document version     96
///     component count      small value, 20; this and the rest from document version 93 on
///     component versions   a version each, in the order of the table

#include "Document/Records/DocumentVersion.h"

#include "Foundation/Messages.h"
#include "Foundation/Serialization/ArchiveTools.h"

#include <limits>

namespace Kavari {

int32_t SerializeDocumentVersion(VObj::CArchive& archive) {
    static constexpr int32_t firstSupported = 3;
    static constexpr int32_t firstWithComponents = 93;
    static constexpr std::array<int32_t, 20> componentVersions{20, 54, 0, 1, 1, 0, 3, 0,  1,  2,
                                                               1,  0,  3, 8, 0, 3, 7, 25, 21, 3};

    const int32_t version = archive.SerializeVersion(DocumentVersion, std::numeric_limits<int32_t>::min());
    if (version < 0) {
        VObj::GenerateCheck(ERR_KV_BATCH_DAMAGED, archive.Name());
    }
    if (version < firstSupported) {
        VObj::GenerateCheck(ERR_KV_BATCH_NOT_SUPPORTED);
    }
    if (version >= firstWithComponents) {
        SerializeVersions(archive, componentVersions);
    }
    return version;
}

}  // namespace Kavari
