#include "Foundation/Serialization/BufferedObject.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CBufferedObject>(u"Kavari.BufferedObject"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
