#pragma once

#include "Document/Storage/FolderDocumentStorage.h"

#include <mutex>

namespace Kavari {

/// "Kavari.ImageDocument": a page's picture, with the way to it from the page's source image. It lies in memory or in a
/// folder, from which it is loaded when somebody first asks for it.
///
/// A handle always stands for the same picture: a page that gets another one gets another handle. So the page, its undo
/// steps, snapshots and tasks share them, in any thread. A temporary folder goes with the last handle that names it.
class CImageDocument final : public VObj::IObject {
public:
    /// An empty one.
    CImageDocument() = default;
    /// A null document makes an empty one. `converter` leads from the page's source image to where the document's own
    /// converter begins; with null, that is one and the same.
    explicit CImageDocument(VObj::CPtr<ImageDocument::IImageDocument> imageDocument,
                            const Image::ICoordinatesConverter* converter = nullptr);
    /// A picture in a folder that is not this handle's to delete.
    CImageDocument(VObj::CUnicodeStringView folder, const Image::ICoordinatesConverter* converter);

    bool IsEmpty() const;
    /// Whether somebody has asked for the picture, or it was never anywhere else.
    bool IsLoaded() const;

    // Null for an empty one. Both load the picture.

    VObj::CPtr<ImageDocument::IImageDocument> GetImageDocument();
    /// The whole way from the page's source image to the picture.
    VObj::CPtr<Image::ICompoundCoordinatesConverter> GetCoordinatesConverter();

    /// The part of that way that the picture doesn't know itself; null for an empty one. Pages store it.
    VObj::CPtr<Image::ICompoundCoordinatesConverter> GetBaseConverter() const;
    /// Empty for a picture that lies in memory alone.
    VObj::CUnicodeString GetFolder() const;

    /// A handle of the same picture that takes no memory. It shares this one's folder; without one, the picture is
    /// first saved in a new temporary folder below `parentFolder`, "Image.NAME." and something unique. An empty picture
    /// is an internal error.
    VObj::CPtr<CImageDocument> KeepInFolder(int32_t storageMode, VObj::CUnicodeStringView parentFolder,
                                            VObj::CUnicodeStringView name) const;
    /// The folder outlives its handles, and the process, so that the stored form can go to another one. It must be a
    /// temporary one.
    void MakeFolderPermanent();

    /// A folder that came in stored form is used only when the receiver, who knows where the sender may have put it,
    /// has agreed. One that lies elsewhere raises ERR_BAD_ARCHIVE.
    void AcceptFolder(VObj::CUnicodeStringView parentFolder);
    void Serialize(VObj::CArchive& archive) override;

private:
    mutable std::mutex guard;
    /// Null until it is loaded.
    VObj::CPtr<ImageDocument::IImageDocument> document;
    VObj::CPtr<Image::ICompoundCoordinatesConverter> baseConverter;
    /// Null until somebody asks for it.
    VObj::CPtr<Image::ICompoundCoordinatesConverter> fullConverter;
    /// Null for a picture that lies in memory alone.
    VObj::CPtr<ImageDocument::IFolderDocumentStorage> storage;
    bool isFolderAccepted = true;

    bool HasNothing() const noexcept { return !document && !storage; }
    void Load();
};

}  // namespace Kavari
