#pragma once

#include "Image/IImaging.h"
#include "Image/ImageFormats.h"

#include <atomic>

namespace Image {

/// The library asks for this object at each start, so it lies apart from what reads and changes images.
class CImageServices final : public IImageServices {
public:
    VObj::CPtr<IFormatsRegistry> GetFormats() override { return formats; }
    VObj::CPtr<IImageFile> Open(VObj::CUnicodeStringView path,
                                const VObj::CPtr<IImagePasswordCallback>& callback) override;
    EPathClass Classify(VObj::CUnicodeStringView) override { return EPathClass::ImageFile; }

    VObj::CPtr<IImage> FromDib(std::span<const uint8_t> dib, int32_t horizontalResolution,
                               int32_t verticalResolution) override;
    VObj::CPtr<IImageInfo> MakeInfo(VObj::CSize size, int32_t horizontalResolution,
                                    int32_t verticalResolution) override;
    VObj::CPtr<IImage> FromRows(const IImageInfo& info, IRLEImageFetcher& fetcher) override;
    VObj::CPtr<IImage> FromRows(const IImageInfo& info, IGrayImageFetcher& fetcher) override;
    VObj::CPtr<IImage> FromRows(const IImageInfo& info, IRGBImageFetcher& fetcher) override;
    VObj::CPtr<Kavari::CRLEImageData> ToRuns(const IImage& image) override;
    VObj::CPtr<IImage> FromRuns(const Kavari::CRLEImageData& runs, int32_t resolution) override;

    VObj::CArray<Kavari::CBlockColor> GetRegionColors(const ImageDocument::IImageDocument& document,
                                                      const VObj::CArray<VObj::CPtr<IRegion>>& regions) override;
    CChangedImage Modify(const VObj::CPtr<IImage>& image, const VObj::CPtr<IImage>& blackAndWhite,
                         const IImageModification& modification) override;

    bool NeedsResolutionCorrection(int32_t resolution) override { return resolution < 40 || resolution > 1200; }
    void ReleaseMemory() override;

private:
    std::atomic<bool> wasPdfOpened = false;
    const VObj::CPtr<CFormatsRegistry> formats = VObj::Make<CFormatsRegistry>();
};

}  // namespace Image
