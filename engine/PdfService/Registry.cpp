#include "PdfService/PdfServices.h"

#include <VObj/Modules/ModuleClasses.h>

namespace PdfService {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<CPdfServices>(u"PdfService.IPdfServices"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace PdfService
