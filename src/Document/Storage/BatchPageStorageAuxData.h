#pragma once

#include "Foundation/Serialization/BufferedObject.h"

#include <AuxInfo/IDocumentAuxData.h>

namespace Kavari {

/// The part that all pages of a file share, as an object that can be kept like any other
/// ("Kavari.SerializableDocumentAuxData"). Stores nothing of its own.
class CSerializableDocumentAuxData final : public virtual VObj::IObject {
public:
    /// Of no file yet.
    CSerializableDocumentAuxData();
    explicit CSerializableDocumentAuxData(VObj::CPtr<AuxInfo::IDocumentAuxData> data);

    const VObj::CPtr<AuxInfo::IDocumentAuxData>& GetAuxData() const noexcept { return auxData; }
    void Serialize(VObj::CArchive& archive) override { archive.Serialize(*auxData); }

private:
    const VObj::CPtr<AuxInfo::IDocumentAuxData> auxData;
};

VObj::CPtr<CBufferedObject> StoreDocumentAuxData(VObj::CPtr<AuxInfo::IDocumentAuxData> data);

/// What the PDF file that a page comes from says of its text ("Kavari.BatchPageStorageAuxData"): the part that all
/// pages of the file share and the page's own. Either may be missing.
class CBatchPageStorageAuxData final : public virtual VObj::IObject {
public:
    const VObj::CPtr<CBufferedObject>& GetDocumentAuxData() const noexcept { return documentAuxData; }
    const VObj::CPtr<CBufferedObject>& GetPageAuxData() const noexcept { return pageAuxData; }
    // New objects at each call; null for a part that is missing.
    /// The document's part, which knows that of the page by its index in the file. Null when nobody has set one.
    VObj::CPtr<AuxInfo::IDocumentAuxData> LoadAuxData(int32_t pageIndex) const;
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
