#pragma once

#include "Document/Image/ImageDocument.h"
#include "Document/Records/BatchPageAttributes.h"
#include "Document/Storage/BatchPageDataStorage.h"

namespace Kavari {

class CBatchPage;
class IDocumentOptions;
struct CPreparedImageInfo;

/// Where the picture of a page is to be had, for work that goes on without the document, in another process perhaps.
/// One thread at a time uses it.
class CImageLoadData {
public:
    CImageLoadData() = default;
    /// A picture that the page has loaded is shared. With `forgetsStorage` one that is loaded later doesn't tell where
    /// it came from.
    CImageLoadData(CBatchPage& page, bool forgetsStorage);
    /// The same page with another picture.
    CImageLoadData(const CImageLoadData& source, const CPreparedImageInfo& image);

    /// What was known of the page when this was made; the picture's size once it is loaded.
    const CBatchPageAttributesBase& GetAttributes() const noexcept { return attributes; }
    /// Empty for a page without a source image.
    const VObj::CUnicodeString& GetSourceImagePath() const noexcept { return sourceImagePath; }
    /// What the page itself keeps of its PDF file (BatchPageStorageAuxData.h); null when it keeps nothing.
    const VObj::CPtr<CBufferedObject>& GetAuxData() const noexcept { return auxData; }

    /// Loads the picture, or makes the page's first one from its source image. That also helps, with a warning, when
    /// the stored picture is lost and showed no more than the source does. Later calls answer the same.
    VObj::CPtr<CImageDocument> GetImageDocument(const IDocumentOptions& options);
    /// What a picture is made anew from: the page in its source file, or the page's picture once that was edited. Its
    /// pixels are square.
    struct CSourceImage {
        VObj::CPtr<Image::IImage> image;
        /// From the source file's page to the image; null for that page itself.
        VObj::CPtr<Image::ICoordinatesConverter> converter;
    };
    CSourceImage GetSourceImage(const IDocumentOptions& options);
    /// Whether that picture was made from the source just now, so that nobody has stored it.
    bool IsNew() const noexcept { return isNew; }
    /// Whether the page has a picture already.
    bool HasImageWithoutSource() const;
    /// Whether it has one, or can be given its first.
    bool HasImage() const { return HasImageWithoutSource() || CanUseSourceFileDirectly(); }
    /// Whether the page shows its source image as it is.
    bool CanUseSourceFileDirectly() const;

    /// The fields in their order, up to the source image, and the flag; then the aux data, if the page's record says
    /// that there are some.
    void Serialize(VObj::CArchive& archive);

private:
    VObj::CUnicodeString folder;
    CPageId pageId;
    int32_t storageMode = 0;
    CBatchPageAttributesBase attributes;
    VObj::CUnicodeString sourceImagePath;
    bool forgetsStorage = false;
    VObj::CPtr<CBufferedObject> auxData;
    /// The page's own; null in another process.
    VObj::CPtr<IBatchPageDataStorage> storage;
    /// Null until it is asked for.
    VObj::CPtr<CImageDocument> document;
    bool isNew = false;

    VObj::CPtr<CImageDocument> LoadStoredImage();
    VObj::CPtr<CImageDocument> MakeFirstImage(const IDocumentOptions& options);
    VObj::CPtr<Image::IImage> ReadSourceFile(const IDocumentOptions& options);
};

/// The first picture of a page, as its source image is.
VObj::CPtr<CImageDocument> MakeImageDocument(const VObj::CPtr<Image::IImage>& image);

/// Whether a picture that big goes from process to process through the disk.
bool ShouldWriteImageToDisk(VObj::CSize size);

}  // namespace Kavari
