#include "Document/Read/OcrLanguagesStorage.h"
#include "Document/Read/RecognizerSessionHolder.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<COcrLanguagesStorage>(u"Kavari.OcrLanguagesStorage"),
    VObj::Creatable<CRecognizerSessionDictionaryData>(u"Kavari.RecognizerSessionDictionaryData"),
    VObj::Creatable<CRecognizerSessionHolder>(u"Kavari.RecognizerSessionHolder"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
