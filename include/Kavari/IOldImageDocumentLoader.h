#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

namespace Kavari {

class IDocument;
class IDocumentPage;

/// A page that was made from an image document of the older SDK product, and what that product's callers kept with it.
struct COldImageDocument {
    VObj::CPtr<IDocumentPage> page;
    // What was done to the picture elsewhere; only archives tell it.
    bool isFlippedVertically = false;
    bool isInverted = false;
    int32_t rotationAngle = 0;
    /// The caller's own.
    int32_t value = -1;
    /// By the old product's number.
    int32_t fileFormat = 0;
};

/// "Kavari.PalomirEngineImageDocumentLoader". What can't be read raises, and the document has no new page then.
class IPalomirEngineImageDocumentLoader : public virtual VObj::IObject {
public:
    /// The version is that of records that don't have one themselves.
    virtual COldImageDocument LoadFromArchive(VObj::CArchive& archive, VObj::COptional<int32_t> version,
                                              IDocument& document) = 0;
    virtual COldImageDocument LoadFromFolder(VObj::CUnicodeStringView folder, IDocument& document) = 0;
    /// The name of the source file, from a record that stands alone.
    virtual VObj::CUnicodeString GetSourceImageInfo(VObj::CArchive& archive) = 0;
};

}  // namespace Kavari
