#include "Text/DocumentGlobalData.h"
#include "Text/PageStructure.h"
#include "Text/TextStorage.h"
#include "Text/TextVariantsStorage.h"

#include <VObj/Modules/ModuleClasses.h>

namespace TextLayout {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CDocumentGlobalData>(u"Text.DocumentGlobalData"),
    VObj::Creatable<CPageStructure>(u"Text::PageStructure"),
    VObj::Creatable<CTextStorage>(u"Text.TextStorage"),
    VObj::Creatable<CTextVariantsStorage>(u"Text.TextVariantsStorageClass"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace TextLayout
