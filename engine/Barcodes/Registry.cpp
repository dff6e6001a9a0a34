#include <Barcodes/Params.h>

#include <VObj/Modules/ModuleClasses.h>

namespace Barcodes {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<IBarcodeParameters>(u"BarcodeParameters"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Barcodes
