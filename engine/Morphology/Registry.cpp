/*
 * Registers the engine as the one class that this module can make.
 */
#include "Morphology/Engine.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Morphology {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CEngine>(u"MorphologyEngine.5", VObj::EStoredData::Refused),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Morphology
