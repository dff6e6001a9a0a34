#pragma once

#include <VObj/Base/Object.h>

namespace Image {

/// "Image.ImageModification": changes to parts of an image, of the image component's own. Others keep, store and
/// compare them, but do not look into them.
class IImageModification : public virtual VObj::IObject {};

}  // namespace Image
