#include "Document/Processor/DetectedTextLanguages.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CDetectedTextLanguage>(u"Kavari.DetectedTextLanguage"),
    VObj::Creatable<CDetectedTextLanguagesStatistics>(u"Kavari.DetectedTextLanguagesStatistics"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
