#include "Kw/TaskOptionsImpl.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kw {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CTaskOptionsImpl>(u"Kw.TaskOptions", VObj::EStoredData::Refused),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kw
