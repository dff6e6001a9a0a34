#include "module/Journal.h"

#include <VObj/Modules/ModuleMain.h>

VOBJ_MODULE();

/// The second name is taken by the test program.
static constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<Tests::CWritingSingleton<1>>(u"Clashing.Class"),
    VObj::Singleton<Tests::CWritingSingleton<2>>(u"Test.Journal"),
};
VOBJ_MODULE_CLASSES(classes);
