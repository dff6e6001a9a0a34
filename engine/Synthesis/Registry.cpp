#include "Synthesis/TextSynthezer.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Synthesis {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<ISynthesisFontFactories>(u"Synthesis.SynthesisFontFactories", VObj::EStoredData::Refused),
    VObj::Creatable<ISynthesisParams>(u"Synthesis.SynthesisParams"),
    VObj::Creatable<CTextSynthezer>(u"Synthesis.TextSynthezer"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Synthesis
