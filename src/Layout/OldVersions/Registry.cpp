/*
 * Gives the classes for old layouts the names they are registered under, some as creatable and
 * some as singletons.
 */
#include "Layout/OldVersions/PLELayoutLoader.h"
#include "Layout/OldVersions/PLLayoutLoader.h"
#include "Layout/OldVersions/RegionTemplateProperties.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari::OldVersions {

// Two names say HX although their classes live in PL, so a name cannot be derived from the C++
// type.
static constinit const VObj::CClassEntry oldLayoutClasses[] = {
    VObj::Creatable<PL::CRegionTemplateBlockProperties>(u"Kavari.OldVersions.HX.RegionTemplateBlockPropertiesClass"),
    VObj::Creatable<PL::CRegionTemplateContainerProperties>(
        u"Kavari.OldVersions.HX.RegionTemplateContainerPropertiesClass"),
    VObj::Creatable<PLE::CAutoAnalysisBlock>(u"Kavari.OldVersions.PLE.LVBlockEmulator"),
    VObj::Singleton<PL::CLayoutLoader>(u"Kavari.PalomirLayoutLoader"),
    VObj::Singleton<PLE::CLayoutLoader>(u"Kavari.PalomirEngineLayoutLoader"),
};
VOBJ_MODULE_CLASSES(oldLayoutClasses);

}  // namespace Kavari::OldVersions
