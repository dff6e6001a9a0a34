/*
 * Registers the module's classes under the names by which others ask for them: CGlobalParams as a
 * singleton, the rest as creatable ones.
 */
#include "Brisca/AuxData.h"
#include "Brisca/GlobalParams.h"
#include "Brisca/PdfDocumentsCache.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Brisca {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CPdfDocumentsCache>(u"Brisca.BriscaPdfDocumentsCache"),
    VObj::Creatable<CDocumentAuxData>(u"Brisca.DocumentAuxData"),
    VObj::Singleton<CGlobalParams>(u"Brisca.GlobalParams"),
    VObj::Creatable<CPageAuxData>(u"Brisca.PageAuxData"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Brisca
