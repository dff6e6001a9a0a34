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

#include "Portable/PortablePageData.h"

#include "Foundation/Serialization/BufferedObject.h"

namespace Kavari {

namespace {

constexpr int32_t PortableVersion = 4;
constexpr int32_t OldestVersion = 2;

void SerializePart(VObj::CArchive& archive, CPortablePart& part) {
    VObj::CPtr<CBufferedObject> buffered = VObj::As<CBufferedObject>(part);
    archive.Serialize(buffered);
    part = std::move(buffered);
}

void SerializeParts(VObj::CArchive& archive, int32_t version, CPortableDocumentPage& page,
                    CPortablePageSource& source) {
    SerializePart(archive, page.attributes);
    SerializePart(archive, page.pageAuxData);
    archive.Serialize(page.documentAuxDataIndex);
    SerializePart(archive, page.imageDocument);
    SerializePart(archive, page.ocrData);
    SerializePart(archive, page.propertySet);
    SerializePart(archive, source.auxData);
    if (version >= 3) {
        archive.Serialize(source.auxDataId);
    }
    if (version >= 4) {
        SerializePart(archive, source.image);
    }
}

}  // namespace

void StorePortablePageData(VObj::CArchive& archive, const CPortableDocumentPage& page,
                           const CPortablePageSource& source) {
    VObj::Verify(archive.IsStoring());
    CPortableDocumentPage storedPage = page;
    CPortablePageSource storedSource = source;
    SerializeParts(archive, archive.SerializeVersion(PortableVersion), storedPage, storedSource);
}

bool LoadPortablePageData(VObj::CArchive& archive, CPortableDocumentPage& page, CPortablePageSource& source) {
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
    CPortableDocumentPage loadedPage = page;
    CPortablePageSource loadedSource = source;
    SerializeParts(archive, version, loadedPage, loadedSource);
    page = std::move(loadedPage);
    source = std::move(loadedSource);
    return true;
}

}  // namespace Kavari
