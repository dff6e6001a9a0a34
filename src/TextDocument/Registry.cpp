#include "TextDocument/TextDocumentBuilder.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry textDocumentClasses[] = {
    VObj::Creatable<CTextDocumentBuilder>(u"Kavari.TextDocumentBuilder", VObj::EStoredData::Refused),
};
VOBJ_MODULE_CLASSES(textDocumentClasses);

}  // namespace Kavari
