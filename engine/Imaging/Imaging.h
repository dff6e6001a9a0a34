#pragma once

#include "Image/IImaging.h"

namespace Image {

class CImaging final : public IImaging {
public:
    VObj::CPtr<IImageFileWriter> OpenWriter(EFileFormat format, VObj::CUnicodeStringView path) override;
    VObj::CPtr<IImage> FromDib(std::span<const uint8_t> dib, int32_t horizontalResolution,
                               int32_t verticalResolution) override;
    VObj::CPtr<IImage> FromRows(const IImageInfo& info, IRLEImageFetcher& fetcher) override;
    VObj::CPtr<IImage> FromRows(const IImageInfo& info, IGrayImageFetcher& fetcher) override;
    VObj::CPtr<IImage> FromRows(const IImageInfo& info, IRGBImageFetcher& fetcher) override;
    VObj::CPtr<IImage> FromPlacedPicture(CPlacedPicture picture) override;
    VObj::CPtr<Kavari::CRLEImageData> ToRuns(const IImage& image) override;
    VObj::CPtr<IImage> FromRuns(const Kavari::CRLEImageData& runs, int32_t resolution) override;
    VObj::CArray<Kavari::CBlockColor> GetRegionColors(const ImageDocument::IImageDocument& document,
                                                      const VObj::CArray<VObj::CPtr<IRegion>>& regions) override;
    CChangedImage Modify(const VObj::CPtr<IImage>& image, const VObj::CPtr<IImage>& blackAndWhite,
                         const IImageModification& modification) override;
};

}  // namespace Image
