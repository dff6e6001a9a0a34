#include "Library/CreatablePropertySet.h"
#include "Library/DefaultOptions.h"
#include "Library/DocumentDebugOptions.h"
#include "Library/DocumentOptionProfilesManager.h"
#include "Library/ImageFormatsInfo.h"
#include "Library/KavariActualInitParams.h"
#include "Library/KavariLibrary.h"
#include "Library/KavariOptions.h"
#include "Library/MorphologyHolder.h"
#include "Library/PdfExportProfileLoader.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

/// They begin with a parameter of the host. It is settled before their lock is taken, since the host's class may create
/// options to find out what it wants, and those need the engine options.
static constexpr VObj::CClassEntry EngineOptions() {
    VObj::CClassEntry entry =
        VObj::Singleton<CKavariOptions>(u"Kavari.KavariOptions", VObj::EInstanceLife::UntilModuleRelease);
    entry.create = [] {
        VObj::TSingleton<CKavariActualInitParams>::GetInstance()->GetFlagsParameter();
        return VObj::TSingleton<CKavariOptions>::Get();
    };
    return entry;
}

static constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<CDocumentOptionProfilesManager>(u"Kavari.DocumentOptionProfilesManager"),
    VObj::Singleton<CKavariActualInitParams>(u"Kavari.KavariDefaultInitParams"),
    VObj::Singleton<CMorphologyHolder>(u"Kavari.MorphologyHolder"),
    VObj::Singleton<CPdfExportProfileLoader>(u"Kavari.PdfExportProfileLoader"),
    // These two are released backwards: the engine options first.
    VObj::Singleton<CKavariLibrary>(u"Kavari.KavariLibrary", VObj::EInstanceLife::UntilModuleRelease),
    EngineOptions(),
    OptionClass<CDocumentDebugOptions>(u"Kavari.DocumentDebugOptions"),
    VObj::Creatable<CImageFormatsInfo>(u"Kavari.ImageFormatsInfo", VObj::EStoredData::Refused),
    VObj::Creatable<CCreatablePropertySet>(u"Kavari.CreatablePropertySet"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
