/// The stored form: version 0, the part of the document, the part of the page; each an object or none.

#include "Document/Storage/BatchPageStorageAuxData.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

CSerializableDocumentAuxData::CSerializableDocumentAuxData()
    : auxData(VObj::CreateObject<AuxInfo::IDocumentAuxData>(u"Brisca.DocumentAuxData")) {}

CSerializableDocumentAuxData::CSerializableDocumentAuxData(VObj::CPtr<AuxInfo::IDocumentAuxData> data)
    : auxData(std::move(data)) {
    VObj::Verify(static_cast<bool>(auxData));
}

VObj::CPtr<CBufferedObject> StoreDocumentAuxData(VObj::CPtr<AuxInfo::IDocumentAuxData> data) {
    return VObj::Make<CBufferedObject>(VObj::Make<CSerializableDocumentAuxData>(std::move(data)).Get());
}

template <class T>
static VObj::CPtr<T> LoadAuxDataPart(const VObj::CPtr<CBufferedObject>& part) {
    if (!part || !part->HasObject()) {
        return nullptr;
    }
    auto loaded = VObj::As<T>(part->CreateObject());
    VObj::Verify(static_cast<bool>(loaded));
    return loaded;
}

VObj::CPtr<AuxInfo::IDocumentAuxData> CBatchPageStorageAuxData::LoadAuxData(int32_t pageIndex) const {
    const auto loaded = LoadAuxDataPart<CSerializableDocumentAuxData>(documentAuxData);
    if (!loaded) {
        return nullptr;
    }
    if (auto page = LoadAuxDataPart<AuxInfo::IPageAuxData>(pageAuxData)) {
        loaded->GetAuxData()->SetPage(pageIndex, std::move(page));
    }
    return loaded->GetAuxData();
}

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
