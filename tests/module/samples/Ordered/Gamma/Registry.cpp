/*
 * Lists one singleton, numbered 4, with the default instance life.
 */
#include "module/Journal.h"

#include <VObj/Modules/ModuleClasses.h>

static constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<Tests::CWritingSingleton<4>>(u"Ordered.Gamma"),
};
VOBJ_MODULE_CLASSES(classes);
