#include "Brisca/GlobalParams.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Brisca {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<CGlobalParams>(u"Brisca.GlobalParams"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Brisca
