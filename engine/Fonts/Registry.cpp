#include "Fonts/FontFolder.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Fonts {

static constinit const VObj::CClassEntry fontClasses[] = {
    VObj::Creatable<CFontReading>(u"FontSupport.FontReading"),
};
VOBJ_MODULE_CLASSES(fontClasses);

}  // namespace Fonts
