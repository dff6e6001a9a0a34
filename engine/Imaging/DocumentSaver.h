#pragma once

#include <DocumentProcessing/IDocumentSaver.h>

namespace ImageDocument {

/// "DocumentProcessing.DocumentSaver"
class CDocumentSaver final : public IDocumentSaver {
public:
    void Store(const IImageDocument& document, VObj::CArchive& archive) override;
    VObj::CPtr<IImageDocument> Load(VObj::CArchive& archive) override;
    void Save(const IImageDocument& document, const VObj::CPtr<IDocumentStorage>& storage, int32_t format) override;
    void SaveNew(const IImageDocument& document, const IDocumentStorage& storage, int32_t format,
                 const VObj::CBytes& pageBytes) override;
    VObj::CPtr<IImageDocument> Load(const VObj::CPtr<IDocumentStorage>& storage) override;
    bool Holds(const IDocumentStorage& storage) override;
    bool Holds(const IDocumentStorage& storage, const VObj::CGuid& id) override;
    void StoreFile(const IImageDocument& document, int32_t format, VObj::CArchive& archive) override;
    VObj::CPtr<IImageDocument> LoadFile(VObj::CArchive& archive) override;
    void SetPageBytes(const IDocumentStorage& storage, const VObj::CBytes& bytes) override;
    VObj::COptional<VObj::CBytes> GetPageBytes(const IDocumentStorage& storage) override;
};

}  // namespace ImageDocument
