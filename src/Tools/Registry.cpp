#include "Tools/KavariActualInitParams.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<CKavariActualInitParams>(u"Kavari.KavariDefaultInitParams"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
