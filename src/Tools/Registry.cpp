#include "Options/DefaultOptions.h"
#include "Tools/CreatablePropertySet.h"
#include "Tools/DebugOptions.h"
#include "Tools/DocumentOptionProfilesManager.h"
#include "Tools/KavariActualInitParams.h"
#include "Tools/KavariLibrary.h"
#include "Tools/KavariOptions.h"
#include "Tools/MorphologyHolder.h"
#include "Tools/PdfExportProfileLoader.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<CDocumentOptionProfilesManager>(u"Kavari.DocumentOptionProfilesManager"),
    VObj::Singleton<CKavariActualInitParams>(u"Kavari.KavariDefaultInitParams"),
    VObj::Singleton<CMorphologyHolder>(u"Kavari.MorphologyHolder"),
    VObj::Singleton<CPdfExportProfileLoader>(u"Kavari.PdfExportProfileLoader"),
    // These two are released backwards: the engine options first.
    VObj::Singleton<CKavariLibrary>(u"Kavari.KavariLibrary", VObj::EInstanceLife::UntilModuleRelease),
    VObj::Singleton<CKavariOptions>(u"Kavari.KavariOptions", VObj::EInstanceLife::UntilModuleRelease),
    VObj::Singleton<CDebugOptions>(u"Kavari.DebugOptionsClass"),
    OptionClass<CDocumentDebugOptions>(u"Kavari.DocumentDebugOptions"),
    VObj::Creatable<CCreatablePropertySet>(u"Kavari.CreatablePropertySet"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
