#include "Image/ImageModification.h"
#include "Image/ImagePreprocessorParams.h"
#include "Image/ImageServices.h"
#include "Image/Region.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Image {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CImageModification>(u"Image.ImageModification"),
    VObj::Creatable<CImagePreprocessorParams>(u"Image.ImagePreprocessorParams"),
    VObj::Singleton<CImageServices>(u"Image.ImageServices"),
    VObj::Creatable<CRegion>(u"Image.Region"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Image
