#pragma once

#include "Foundation/Serialization/BufferedObject.h"

namespace Kavari {

/// What the PDF file that a page comes from says of its text ("Kavari.BatchPageStorageAuxData"): the part that all
/// pages of the file share and the page's own. Either may be missing.
class CBatchPageStorageAuxData final : public virtual VObj::IObject {
public:
    const VObj::CPtr<CBufferedObject>& GetDocumentAuxData() const noexcept { return documentAuxData; }
    const VObj::CPtr<CBufferedObject>& GetPageAuxData() const noexcept { return pageAuxData; }
    /// The objects are shared, not copied.
    void SetAuxData(VObj::CPtr<CBufferedObject> documentPart, VObj::CPtr<CBufferedObject> pagePart);
    void SetPageAuxData(VObj::CPtr<CBufferedObject> pagePart);

    void Serialize(VObj::CArchive& archive) override;

private:
    VObj::CPtr<CBufferedObject> documentAuxData;
    VObj::CPtr<CBufferedObject> pageAuxData;
};

/// A buffered object, or none, as an object within a record.
void SerializeBufferedObjectRef(VObj::CArchive& archive, VObj::CPtr<CBufferedObject>& object);

}  // namespace Kavari
