#include "Image/ImagePreprocessorParams.h"
#include "Image/ImageServices.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Image {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CImagePreprocessorParams>(u"Image.ImagePreprocessorParams"),
    VObj::Singleton<CImageServices>(u"Image.ImageServices"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Image
