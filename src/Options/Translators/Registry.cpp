#include "Options/Translators/ParamsServices.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry translatorClasses[] = {
    VObj::Creatable<COptionsTranslator>(u"Kavari.OptionsTranslator", VObj::EStoredData::Refused),
    VObj::Singleton<CSarnParamsCreator>(u"Kavari.SarnParamsCreator"),
};
VOBJ_MODULE_CLASSES(translatorClasses);

}  // namespace Kavari
