#include "Document/Image/ImageDocumentContainer.h"
#include "Document/Image/ImagePreviewCreator.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CImageDocument>(u"Kavari.ImageDocument"),
    VObj::Creatable<CImageDocumentContainer>(u"Kavari.ImageDocumentContainer"),
    VObj::Creatable<CImagePreviewCreator>(u"Kavari.ImagePreviewCreator"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
