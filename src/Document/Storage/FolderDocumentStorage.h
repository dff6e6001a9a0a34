#pragma once

#include <DocumentProcessing/IDocumentSaver.h>

/// Pictures in folders of their own.
namespace Kavari {

/// A folder with a picture. A temporary one goes with this object, so whoever needs the folder shares it.
class CFolderOwnerDocumentStorage final : public ImageDocument::IFolderDocumentStorage {
public:
    explicit CFolderOwnerDocumentStorage(VObj::CUnicodeStringView documentFolder) : folder(documentFolder) {}
    ~CFolderOwnerDocumentStorage() override;

    /// The old folder is left to the caller.
    void SetFolder(VObj::CUnicodeStringView newFolder) override { folder = newFolder; }
    VObj::CUnicodeString GetFolder() const override { return folder; }

private:
    VObj::CUnicodeString folder;
};

VObj::CPtr<ImageDocument::IDocumentSaver> GetDocumentSaver();

/// Names the folder and leaves it alone.
VObj::CPtr<ImageDocument::IFolderDocumentStorage> OpenFolderDocumentStorage(VObj::CUnicodeStringView folder);

/// Writes nothing when the picture is there already. The mode is that of a page's storage, 0 to 4.
void SaveImageDocumentToFolder(const ImageDocument::IImageDocument& document, int32_t storageMode,
                               const VObj::CPtr<ImageDocument::IDocumentStorage>& storage);

/// The same for a picture that is to be moved into its place, which brings it to the disk (`IDocumentSaver::SaveNew`).
void SaveNewImageDocument(const ImageDocument::IImageDocument& document, int32_t storageMode,
                          const ImageDocument::IDocumentStorage& storage, const VObj::CBytes& pageBytes);

/// Makes the picture independent of where it is stored; null is fine.
void ReleaseImageDocumentStorage(const VObj::CPtr<ImageDocument::IImageDocument>& document);

}  // namespace Kavari
