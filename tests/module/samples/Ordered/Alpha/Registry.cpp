/*
 * Lists two singletons, numbered 1 and 2, under names that differ only in the last digit.
 */
#include "module/Journal.h"

#include <VObj/Modules/ModuleClasses.h>

static constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<Tests::CWritingSingleton<1>>(u"Ordered.Alpha1"),
    VObj::Singleton<Tests::CWritingSingleton<2>>(u"Ordered.Alpha2"),
};
VOBJ_MODULE_CLASSES(classes);
