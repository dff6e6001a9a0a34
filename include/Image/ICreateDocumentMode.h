#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Rational.h>
#include <VObj/Base/Values.h>

namespace Image {

/// "Image.CreateDocumentMode": how the older SDK product was told to make the picture of a page. Only hosts that have
/// that product's class can provide it; it fills the fields when it reads itself.
class ICreateDocumentMode : public virtual VObj::IObject {
public:
    /// The steps, one bit each. `Kavari::OldVersions::PLE` knows what they are.
    uint32_t flags = 0;
    /// In dots per inch, if they were to replace those of the image.
    VObj::CSize resolution;
    /// In degrees.
    VObj::rational rotationAngle;
    /// One bit for each value of `TSkewSearchMode` up to `ByFFT`.
    uint32_t skewModes = 0;
    VObj::CSize previewSize;
    /// Red in the lowest byte, then green and blue.
    uint32_t backgroundColor = 0;
    /// -1 for none.
    int32_t binarizationThreshold = -1;
    /// Null when the contrast was to stay as it is.
    VObj::CPtr<VObj::IObject> localContrastTransformer;
};

}  // namespace Image
