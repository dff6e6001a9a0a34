#pragma once

#include <Image/IAlgorithm.h>
#include <Image/IImageFile.h>
#include <Image/IImageModification.h>
#include <Image/RLEImageData.h>

#include <span>

namespace ImageDocument {
class IImageDocument;
}

/// Images and the files that they are kept in.
namespace Image {

/// Gives the rows of an image that somebody else holds. Each is asked for once or more, in any order; a fetcher may
/// deliver others with it, a block at a time.
class IRLEImageFetcher : public virtual VObj::IObject {
public:
    class ISink {
    public:
        /// The row's runs, with its end. A row beyond the image or a width is an internal error.
        virtual void PutRow(int32_t row, std::span<const uint16_t> runs) = 0;

    protected:
        ~ISink() = default;
    };
    virtual void Fetch(int32_t row, ISink& sink) = 0;
};

/// The same with a buffer for each row that is to be filled.
class IByteRowsSink {
public:
    virtual std::span<uint8_t> GetRowBuffer(int32_t row) = 0;

protected:
    ~IByteRowsSink() = default;
};
class IGrayImageFetcher : public virtual VObj::IObject {
public:
    /// A byte for each pixel, its darkness: 255 is black.
    virtual void Fetch(int32_t row, IByteRowsSink& sink) = 0;
};
class IRGBImageFetcher : public virtual VObj::IObject {
public:
    /// Three bytes for each pixel: red, green, blue.
    virtual void Fetch(int32_t row, IByteRowsSink& sink) = 0;
};

/// Which pictures a path leads to.
enum class EPathClass : int32_t { SingleImage = 1, ImageOfOldDocument = 2, ImageFile = 3 };

/// "Image.ImageServices", one object for the process. Any thread may use it.
class IImageServices : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IFormatsRegistry> GetFormats() = 0;

    /// Raises ERR_IMAGE_NOT_READABLE for what is no image, and is done with the callback when it returns. The callback
    /// may be null.
    virtual VObj::CPtr<IImageFile> Open(VObj::CUnicodeStringView path,
                                        const VObj::CPtr<IImagePasswordCallback>& callback) = 0;
    virtual EPathClass Classify(VObj::CUnicodeStringView path) = 0;

    /// A packed bitmap: header, palette, pixels. Resolutions of 0 are taken from the header.
    virtual VObj::CPtr<IImage> FromDib(std::span<const uint8_t> dib, int32_t horizontalResolution,
                                       int32_t verticalResolution) = 0;
    /// Resolutions below 1 stand for 300 dots per inch.
    virtual VObj::CPtr<IImageInfo> MakeInfo(VObj::CSize size, int32_t horizontalResolution,
                                            int32_t verticalResolution) = 0;
    virtual VObj::CPtr<IImage> FromRows(const IImageInfo& info, IRLEImageFetcher& fetcher) = 0;
    virtual VObj::CPtr<IImage> FromRows(const IImageInfo& info, IGrayImageFetcher& fetcher) = 0;
    virtual VObj::CPtr<IImage> FromRows(const IImageInfo& info, IRGBImageFetcher& fetcher) = 0;

    /// Black-and-white images only, below `Kavari::RowEnd` pixels wide.
    virtual VObj::CPtr<Kavari::CRLEImageData> ToRuns(const IImage& image) = 0;
    virtual VObj::CPtr<IImage> FromRuns(const Kavari::CRLEImageData& runs, int32_t resolution) = 0;

    /// For each region the most frequent colour along its border.
    virtual VObj::CArray<Kavari::CBlockColor> GetRegionColors(const ImageDocument::IImageDocument& document,
                                                              const VObj::CArray<VObj::CPtr<IRegion>>& regions) = 0;
    /// Never answers none. The black-and-white image is needed for fills that ask for it, else null.
    virtual CChangedImage Modify(const VObj::CPtr<IImage>& image, const VObj::CPtr<IImage>& blackAndWhite,
                                 const IImageModification& modification) = 0;

    /// Whether such a resolution cannot be that of a page.
    virtual bool NeedsResolutionCorrection(int32_t resolution) = 0;
    /// Gives back what is kept for the next image.
    virtual void ReleaseMemory() = 0;
};

}  // namespace Image
