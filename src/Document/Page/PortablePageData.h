#pragma once

#include "Foundation/Serialization/BufferedObject.h"

#include <Kavari/GuidBasedIdentifier.h>

/// A page within a portable document: one stream with all its parts, each in stored form. Any part may be missing.
namespace Kavari {

struct CPortablePageParts {
    VObj::CPtr<CBufferedObject> attributes;
    VObj::CPtr<CBufferedObject> imageDocument;
    VObj::CPtr<CBufferedObject> ocrData;
    VObj::CPtr<CBufferedObject> auxData;
    /// The page's place in the source document's auxiliary data; -1 for none.
    int32_t auxDataIndex = -1;
    /// -1 for none. It is no part of the stream.
    int32_t sourceImageIndex = -1;
    VObj::CPtr<CBufferedObject> properties;
};

/// What pages that were made from the same file share.
struct CPortablePageSource {
    VObj::CPtr<CBufferedObject> auxData;
    CGuidBasedIdentifier auxDataId;
    VObj::CPtr<CBufferedObject> image;
};

/// The archive must be storing.
void StorePortablePageData(VObj::CArchive& archive, const CPortablePageParts& page, const CPortablePageSource& source);

/// False for a stream of a version that is too new or too old. What an older stream lacks stays as it was, and so does
/// everything after a failure.
bool LoadPortablePageData(VObj::CArchive& archive, CPortablePageParts& page, CPortablePageSource& source);

}  // namespace Kavari
