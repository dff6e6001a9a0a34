#include "Portable/PortableDocumentData.h"
#include "Portable/PortableDocumentManager.h"
#include "Portable/PortableImages.h"
#include "Portable/PortablePageAttributes.h"
#include "Portable/PortablePageContent.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry portableClasses[] = {
    VObj::Creatable<CPortableDocumentManager>(u"Kavari.PortableDocumentManager"),
    VObj::Creatable<CPortableDocumentAuxData>(),
    VObj::Creatable<CPortableDocumentOcrData>(),
    VObj::Creatable<CPortableImageDocument>(),
    VObj::Creatable<CPortablePageAttributes>(),
    VObj::Creatable<CPortablePageAuxData>(),
    VObj::Creatable<CPortablePageOcrData>(),
    VObj::Creatable<CPortablePropertySet>(),
    VObj::Creatable<CPortableSourceImage>(),
};
VOBJ_MODULE_CLASSES(portableClasses);

}  // namespace Kavari
