/*
 * Enters the font services in the module's class table under their names; CCachedFontServices is a
 * singleton, so its map of folders is shared by those who use it.
 */
#include "FontSupport/FontServices.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Fonts {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CFontServices>(u"FontSupport.FontServices", VObj::EStoredData::Refused),
    VObj::Creatable<CCompositeFontFactory>(u"FontSupport.CompositeFontFactory", VObj::EStoredData::Refused),
    VObj::Creatable<CFilteredFontFactory>(u"FontSupport.FilteredFontFactory", VObj::EStoredData::Refused),
    VObj::Singleton<CCachedFontServices>(u"FontSupport.CacheFontServices"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Fonts
