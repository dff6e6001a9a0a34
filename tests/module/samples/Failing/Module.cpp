#include "module/Journal.h"

#include <VObj/Modules/ModuleMain.h>

/// Fails when everything is registered and a singleton is in use already.
VOBJ_MODULE(.initialise = [] {
    VObj::DoCreateObject(u"Failing.Class");
    VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, u"its settings");
});

static constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<Tests::CWritingSingleton<1>>(u"Failing.Class"),
};
VOBJ_MODULE_CLASSES(classes);
