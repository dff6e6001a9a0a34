#pragma once

#include <VObj/Base/Object.h>

namespace Image {

/// "Image.ImagePreprocessorParams": parameters of the image component's own. Others keep and store them,
/// but do not look into them.
class IImagePreprocessorParams : public virtual VObj::IObject {};

}  // namespace Image
