#pragma once

#include "Imaging/Geometry.h"
#include "Imaging/Image.h"

#include <DocumentProcessing/IDocumentSaver.h>

namespace ImageDocument {

/// All that is known of a document beside its pixels.
struct CDescription {
    VObj::CGuid id;
    VObj::CSize size;
    int32_t resolution = 300;
    VObj::CPtr<Image::ICoordinatesConverter> converter;
    CPreprocessingReport report;
    EContentForm contentForm = EContentForm::Unknown;
    EContentType contentType = EContentType::Unknown;
    bool isUnchanged = true;

    /// The fields in this order.
    void Serialize(VObj::CArchive& archive);
};

/// Where a document came from, until somebody wants it forgotten.
class CStorageLink final : public IStorageLink {
public:
    CStorageLink(VObj::CPtr<IDocumentStorage> documentStorage, int32_t storageFormat)
        : storage(std::move(documentStorage)), format(storageFormat) {}

    VObj::CPtr<IDocumentStorage> GetStorage() const override;
    int32_t GetFormat() const override { return format; }
    void Forget() override;

private:
    mutable std::mutex guard;
    VObj::CPtr<IDocumentStorage> storage;
    const int32_t format;
};

class CDocument final : public IImageDocument {
public:
    CDocument(CDescription documentDescription, VObj::CPtr<Image::IImage> documentImage,
              VObj::CPtr<CStorageLink> storageLink = nullptr);

    const VObj::CGuid& GetId() const override { return description.id; }
    Image::EColorType GetColorType() const override { return image->GetColorType(); }
    VObj::CPtr<Image::IImage> GetImage(Image::EColorType type) const override;
    VObj::CSize GetSize() const override { return description.size; }
    int32_t GetResolution() const override { return description.resolution; }
    VObj::CPtr<Image::IRegion> GetWholeRegion() const override;
    VObj::CPtr<Image::ICoordinatesConverter> GetCoordinatesConverter() const override { return description.converter; }
    VObj::CRect GetSourceRect() const override;
    bool IsUnchanged() const override { return description.isUnchanged; }
    EContentForm GetContentForm() const override { return description.contentForm; }
    EContentType GetContentType() const override { return description.contentType; }
    const CPreprocessingReport& GetReport() const override { return description.report; }
    VObj::CPtr<IStorageLink> GetStorageLink() const override;

private:
    const CDescription description;
    const VObj::CPtr<Image::IImage> image;
    const VObj::CPtr<CStorageLink> link;
    mutable std::mutex guard;
    /// In the other colour types; null until they are asked for.
    mutable std::array<VObj::CPtr<Image::IImage>, 3> derived;
};

CDescription Describe(const IImageDocument& document);
/// The image as it is. One whose resolutions differ, as faxes have them, is stretched to the finer one.
VObj::CPtr<IImageDocument> MakeDocument(const VObj::CPtr<Image::IImage>& image);

/// What an edit makes of a document: another picture, moved by `fromOld`, and whatever else the caller changes in the
/// description before the document is made.
CDescription DescribeEdited(const IImageDocument& document, const Image::IImage& image,
                            const Image::ICoordinatesConverter* fromOld);

/// The document with its picture moved.
VObj::CPtr<IImageDocument> MakeMoved(const IImageDocument& document, Image::CMoved moved);
/// The document with another picture of the same size.
VObj::CPtr<IImageDocument> MakeRecolored(const IImageDocument& document, const VObj::CPtr<Image::IImage>& image);

}  // namespace ImageDocument
