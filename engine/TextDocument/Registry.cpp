#include "TextDocument/TextDocument.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Text {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CTextDocument>(u"QMT.Text.TextDocument"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Text
