#pragma once

#include "Document/Image/ImageDocument.h"

#include <Kavari/PortableParts.h>

namespace Kavari {

class CBufferedObject;

/// The picture of a page, with the way to it from the page's source image.
class CPortableImageDocument final : public IPortableImageDocument {
public:
    static constexpr const char16_t* ClassName = u"Kavari.PortableImageDocument";

    CPortableImageDocument() = default;
    CPortableImageDocument(CImageDocument& picture, TPortableImageMode imageMode);

    VObj::CPtr<ImageDocument::IImageDocument> GetImageDocument() const override { return document; }
    void SetImageDocument(VObj::CPtr<ImageDocument::IImageDocument> newDocument, TPortableImageMode newMode) override;

    /// No picture raises ERR_BAD_ARCHIVE.
    VObj::CPtr<CImageDocument> MakePicture() const;

    void Serialize(VObj::CArchive& archive) override;

private:
    VObj::CPtr<ImageDocument::IImageDocument> document;
    /// Null when the picture is its own source.
    VObj::CPtr<Image::ICoordinatesConverter> converter;
    TPortableImageMode mode = TPortableImageMode::Folder;
};

/// The file that pages were made from.
class CPortableSourceImage final : public IPortableSourceImage {
public:
    static constexpr const char16_t* ClassName = u"Kavari.PortableSourceImage";

    VObj::CPtr<ImageDocument::IImageDocument> ExtractToTempFile(const IDocumentOptions& options) override;
    bool LoadFromFile(VObj::CUnicodeStringView path, int32_t pageIndex, int32_t textLayerType,
                      TPageCreationKind creationKind, VObj::CUnicodeStringView password) override;

    /// Writes the file into a new temporary one, which is then the caller's. No file raises ERR_BAD_ARCHIVE.
    VObj::CUnicodeString WriteTempFile(VObj::CUnicodeStringView folder) const;
    /// It must reach no message or trace.
    const VObj::CUnicodeString& GetPassword() const noexcept { return sourcePassword; }

    void Serialize(VObj::CArchive& archive) override;

private:
    /// Null until there is a file.
    VObj::CPtr<CBufferedObject> bytes;
    int32_t page = -1;
    int32_t textLayer = 4;
    TPageCreationKind creation = TPageCreationKind::Unknown;
    VObj::CUnicodeString sourcePassword;
    /// Null until somebody asks for it.
    VObj::CPtr<ImageDocument::IImageDocument> document;
};

}  // namespace Kavari
