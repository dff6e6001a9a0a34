#pragma once

#include <Kavari/GuidBasedIdentifier.h>
#include <Kavari/IPortableDocumentManager.h>

/// A page within one stream, with all its parts. Any part may be missing.
namespace Kavari {

/// What pages that were made from the same file share.
struct CPortablePageSource {
    /// "Kavari.SerializableDocumentAuxData"
    CPortablePart auxData;
    CGuidBasedIdentifier auxDataId;
    CPortablePart image;
};

/// The archive must be storing.
void StorePortablePageData(VObj::CArchive& archive, const CPortableDocumentPage& page,
                           const CPortablePageSource& source);

/// False for a stream of a version that is too new or too old. What an older stream lacks stays as it was, and so does
/// everything after a failure.
bool LoadPortablePageData(VObj::CArchive& archive, CPortableDocumentPage& page, CPortablePageSource& source);

}  // namespace Kavari
