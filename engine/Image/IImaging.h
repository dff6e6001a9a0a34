#pragma once

#include <Image/IImageServices.h>

namespace Image {

/// A picture that lies in a file of another kind, and how it is seen there.
struct CPlacedPicture {
    /// Those of an image file.
    VObj::CBytes bytes;
    /// For reports.
    VObj::CUnicodeString name;
    /// What the other file says; bytes that tell another size are refused.
    VObj::CSize size;
    VObj::CRect visiblePart;
    /// How the visible part is turned, as cameras count: 1 is upright.
    int32_t exifOrientation = 1;
    /// Of the image that comes of it, which is stretched to this size.
    VObj::CPtr<IImageInfo> info;
};

/// "Image.Imaging": the part of "Image.ImageServices" that works on pixels. It lies in a module of its own, which is
/// opened when it is first needed. What each operation does is told there.
class IImaging : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IImageFileWriter> OpenWriter(EFileFormat format, VObj::CUnicodeStringView path) = 0;
    virtual VObj::CPtr<IImage> FromDib(std::span<const uint8_t> dib, int32_t horizontalResolution,
                                       int32_t verticalResolution) = 0;
    virtual VObj::CPtr<IImage> FromRows(const IImageInfo& info, IRLEImageFetcher& fetcher) = 0;
    virtual VObj::CPtr<IImage> FromRows(const IImageInfo& info, IGrayImageFetcher& fetcher) = 0;
    virtual VObj::CPtr<IImage> FromRows(const IImageInfo& info, IRGBImageFetcher& fetcher) = 0;
    /// A picture that needs no change stays packed as it is. Raises ERR_IMAGE_NOT_READABLE for one that is damaged.
    virtual VObj::CPtr<IImage> FromPlacedPicture(CPlacedPicture picture) = 0;
    virtual VObj::CPtr<Kavari::CRLEImageData> ToRuns(const IImage& image) = 0;
    virtual VObj::CPtr<IImage> FromRuns(const Kavari::CRLEImageData& runs, int32_t resolution) = 0;
    virtual VObj::CArray<Kavari::CBlockColor> GetRegionColors(const ImageDocument::IImageDocument& document,
                                                              const VObj::CArray<VObj::CPtr<IRegion>>& regions) = 0;
    virtual CChangedImage Modify(const VObj::CPtr<IImage>& image, const VObj::CPtr<IImage>& blackAndWhite,
                                 const IImageModification& modification) = 0;
};

}  // namespace Image
