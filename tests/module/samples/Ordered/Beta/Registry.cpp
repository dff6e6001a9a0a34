/*
 * Lists one singleton that is explicitly given the instance life UntilModuleRelease.
 */
#include "module/Journal.h"

#include <VObj/Modules/ModuleClasses.h>

static constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<Tests::CWritingSingleton<3>>(u"Ordered.Beta", VObj::EInstanceLife::UntilModuleRelease),
};
VOBJ_MODULE_CLASSES(classes);
