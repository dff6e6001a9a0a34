#pragma once

#include <ImageDocument/IImageDocument.h>

/// Keeping image documents: in an archive, or in a folder as one file, "image.dat".
namespace ImageDocument {

class IDocumentStorage : public virtual VObj::IObject {};

/// "DocumentProcessing.FolderDocumentStorage": names a folder and owns nothing.
class IFolderDocumentStorage : public virtual IDocumentStorage {
public:
    virtual void SetFolder(VObj::CUnicodeStringView folder) = 0;
    virtual VObj::CUnicodeString GetFolder() const = 0;
};

/// "DocumentProcessing.DocumentSaver". A loaded document needs its storage no more, but tells it.
class IDocumentSaver : public virtual VObj::IObject {
public:
    virtual void Store(const IImageDocument& document, VObj::CArchive& archive) = 0;
    virtual VObj::CPtr<IImageDocument> Load(VObj::CArchive& archive) = 0;

    /// Replaces what the storage holds, all or nothing. Nothing is written when it holds this very document. The
    /// format, 0 to 4, is only kept.
    virtual void Save(const IImageDocument& document, const VObj::CPtr<IDocumentStorage>& storage, int32_t format) = 0;
    /// Fills an empty storage that nobody knows yet, and does not wait for the disk: that is left to whoever gives the
    /// file its place. The bytes are those of `SetPageBytes`.
    virtual void SaveNew(const IImageDocument& document, const IDocumentStorage& storage, int32_t format,
                         const VObj::CBytes& pageBytes) = 0;
    virtual VObj::CPtr<IImageDocument> Load(const VObj::CPtr<IDocumentStorage>& storage) = 0;
    /// Whether the storage holds a document, and whether it is the one with that id.
    virtual bool Holds(const IDocumentStorage& storage) = 0;
    virtual bool Holds(const IDocumentStorage& storage, const VObj::CGuid& id) = 0;
    /// The document as the file that `Save` makes of it, for whoever takes that file elsewhere.
    virtual void StoreFile(const IImageDocument& document, int32_t format, VObj::CArchive& archive) = 0;
    virtual VObj::CPtr<IImageDocument> LoadFile(VObj::CArchive& archive) = 0;

    /// A page's own words beside its picture, so that both change in one step. Saving another document drops them.
    virtual void SetPageBytes(const IDocumentStorage& storage, const VObj::CBytes& bytes) = 0;
    /// Nothing when there are none, or writing them was cut short.
    virtual VObj::COptional<VObj::CBytes> GetPageBytes(const IDocumentStorage& storage) = 0;
};

}  // namespace ImageDocument
