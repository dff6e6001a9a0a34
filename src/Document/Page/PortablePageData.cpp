/// The stored form, where each part is a buffered object or none:
///
///     version                 4
///     attributes              part
///     auxiliary data          part
///     auxiliary data index    int32
///     image document          part
///     recognition data        part
///     properties              part
///     auxiliary data of the source document    part
///     their identifier        from version 3 on
///     source image            part, from version 4 on

#include "Document/Page/PortablePageData.h"

#include "Document/Storage/BatchPageStorageAuxData.h"

namespace Kavari {

namespace {

constexpr int32_t PortableVersion = 4;
constexpr int32_t OldestVersion = 2;

void SerializeParts(VObj::CArchive& archive, int32_t version, CPortablePageParts& page, CPortablePageSource& source) {
    SerializeBufferedObjectRef(archive, page.attributes);
    SerializeBufferedObjectRef(archive, page.auxData);
    archive.Serialize(page.auxDataIndex);
    SerializeBufferedObjectRef(archive, page.imageDocument);
    SerializeBufferedObjectRef(archive, page.ocrData);
    SerializeBufferedObjectRef(archive, page.properties);
    SerializeBufferedObjectRef(archive, source.auxData);
    if (version >= 3) {
        archive.Serialize(source.auxDataId);
    }
    if (version >= 4) {
        SerializeBufferedObjectRef(archive, source.image);
    }
}

}  // namespace

void StorePortablePageData(VObj::CArchive& archive, const CPortablePageParts& page, const CPortablePageSource& source) {
    VObj::Verify(archive.IsStoring());
    CPortablePageParts storedPage = page;
    CPortablePageSource storedSource = source;
    SerializeParts(archive, archive.SerializeVersion(PortableVersion), storedPage, storedSource);
}

bool LoadPortablePageData(VObj::CArchive& archive, CPortablePageParts& page, CPortablePageSource& source) {
    VObj::Verify(archive.IsLoading());
    int32_t version = 0;
    try {
        version = archive.SerializeVersion(PortableVersion, OldestVersion);
    } catch (const VObj::CCheckException& exception) {
        if (exception.Is(VObj::ERR_BAD_ARCHIVE_VERSION)) {
            return false;
        }
        throw;
    }
    CPortablePageParts loadedPage = page;
    CPortablePageSource loadedSource = source;
    SerializeParts(archive, version, loadedPage, loadedSource);
    page = std::move(loadedPage);
    source = std::move(loadedSource);
    return true;
}

}  // namespace Kavari
