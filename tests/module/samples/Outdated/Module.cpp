/*
 * Lists one class in a module that asks for one version above RequiredVeskObjectsVersion.
 */
#include "module/Journal.h"

#include <VObj/Modules/ModuleMain.h>

/// Requires another version of the framework.
VOBJ_MODULE(.requiredVersion = VObj::RequiredVeskObjectsVersion + 1);

static constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<Tests::CWritingSingleton<1>>(u"Outdated.Class"),
};
VOBJ_MODULE_CLASSES(classes);
