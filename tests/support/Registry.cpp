#include "support/StoredNumber.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Tests {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CStoredNumber>(u"Test.Number"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Tests
