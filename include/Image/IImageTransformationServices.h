#pragma once

#include <Image/IAlgorithm.h>
#include <Image/TransformationParams.h>

#include <VObj/Errors/Exceptions.h>

#include <algorithm>

namespace Image {

/// An image taken apart by colours; nothing at all when this engine can't do it.
struct CColorLayers {
    /// What stays when nothing is to be removed.
    VObj::CPtr<IImage> first;
    /// The marks; null when there are none.
    VObj::CPtr<IImage> layer;
    /// The image without them.
    VObj::CPtr<IImage> second;
};

/// The largest size of the same proportions that fits, at least 1 by 1.
inline VObj::CSize FitSize(VObj::CSize size, VObj::CSize limit) {
    VObj::Verify(size.width > 0 && size.height > 0 && limit.width > 0 && limit.height > 0);
    const int64_t width = size.width;
    const int64_t height = size.height;
    const bool isTall = height * limit.width >= width * limit.height;
    const VObj::CSize fitted = isTall ? VObj::CSize{static_cast<int32_t>(limit.height * width / height), limit.height}
                                      : VObj::CSize{limit.width, static_cast<int32_t>(limit.width * height / width)};
    return {std::max(fitted.width, 1), std::max(fitted.height, 1)};
}

/// "Image.ImageTransformationServices"
class IImageTransformationServices : public virtual VObj::IObject {
public:
    /// The image as large as fits into the size, with its proportions; one that fits already stays. Black and white may
    /// become grey.
    virtual CChangedImage Fit(const VObj::CPtr<IImage>& image, VObj::CSize size) = 0;
    /// The least type that shows all that the region holds. Null stands for the whole image.
    virtual EColorType GetNeededColorType(const IImage& image, const IRegion* region) = 0;
    /// The type that the image deserves, which is never above its own: a grey scan of plain text is black and white.
    virtual EColorType GetColorGrade(const IImage& image, const IImage& blackAndWhite) = 0;
    /// The image with the masked pixels turned from dark to light and back. The mask is black and white, of the same
    /// size.
    virtual VObj::CPtr<IImage> Transfer(const VObj::CPtr<IImage>& image, const IImage& mask) = 0;
    /// Null when there is nothing to remove.
    virtual VObj::CPtr<IImage> RemoveGarbage(const VObj::CPtr<IImage>& image, const IImage& blackAndWhite,
                                             const CGarbageRemovalParams& params) = 0;
    /// `parameters` are "Image.ColorityLayersSplittingParams".
    virtual CColorLayers SplitColorLayers(const VObj::CPtr<IImage>& image, const VObj::IObject& parameters) = 0;
};

}  // namespace Image
