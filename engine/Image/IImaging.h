#pragma once

#include <Image/IImageServices.h>

namespace Image {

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
    virtual VObj::CPtr<Kavari::CRLEImageData> ToRuns(const IImage& image) = 0;
    virtual VObj::CPtr<IImage> FromRuns(const Kavari::CRLEImageData& runs, int32_t resolution) = 0;
    virtual VObj::CArray<Kavari::CBlockColor> GetRegionColors(const ImageDocument::IImageDocument& document,
                                                              const VObj::CArray<VObj::CPtr<IRegion>>& regions) = 0;
    virtual CChangedImage Modify(const VObj::CPtr<IImage>& image, const VObj::CPtr<IImage>& blackAndWhite,
                                 const IImageModification& modification) = 0;
};

}  // namespace Image
