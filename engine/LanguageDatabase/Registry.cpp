/*
 * Lists the classes that this module can make, each under the name by which it is registered.
 */
#include "LanguageDatabase/LanguageDatabase.h"
#include "LanguageDatabase/TextLanguage.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CLanguageDatabase>(u"LanguageDatabase"),
    VObj::Creatable<CTextLanguage>(u"TextLanguage"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
