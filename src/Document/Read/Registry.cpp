#include "Document/Read/DocumentPageTechDataAccess.h"
#include "Document/Read/RecognizerSessionHolder.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CDocumentPageTechDataAccess>(u"Kavari.DocumentPageTechDataAccess"),
    VObj::Creatable<CRecognizerSessionDictionaryData>(u"Kavari.RecognizerSessionDictionaryData"),
    VObj::Creatable<CRecognizerSessionHolder>(u"Kavari.RecognizerSessionHolder"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
