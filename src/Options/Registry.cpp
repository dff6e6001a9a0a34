#include "Options/BarcodeBlockOptions.h"
#include "Options/DefaultOptions.h"
#include "Options/SynthesisOptions.h"

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    OptionClass<CBarcodeBlockOptions>(u"Kavari.BarcodeBlockOptions"),
    OptionClass<CSynthesisOptions>(u"Kavari.SynthesisOptions"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
