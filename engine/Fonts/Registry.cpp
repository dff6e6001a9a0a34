#include "Fonts/FontFolder.h"

#include <VObj/Modules/ModuleClasses.h>

/// The engine's own module lists the name, so that this one is opened for it.
namespace Fonts {

static constinit const VObj::CClassEntry fontClasses[] = {
    VObj::Creatable<CFontReading>(u"FontSupport.FontReading"),
};
VOBJ_MODULE_CLASSES(fontClasses);

}  // namespace Fonts
