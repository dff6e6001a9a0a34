#include "Image/ImageServices.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Image {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<CImageServices>(u"Image.ImageServices"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Image
