#include "Ocr/UserPattern.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Ocr {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CUserPattern>(u"Ocr.UserPattern"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Ocr
