#include "Ocr/AutoCheckmarkProperties.h"
#include "Ocr/LanguageModels.h"
#include "Ocr/RecognizerText.h"
#include "Ocr/UserPattern.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Ocr {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CAutoCheckmarkProperties>(u"AutoCheckmarkProperties"),
    VObj::Singleton<CLanguageModels>(u"Ocr.LanguageModels"),
    VObj::Creatable<CUserPattern>(u"Ocr.UserPattern"),
    VObj::Creatable<CRecognizerText>(u"RecognizerText"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Ocr
