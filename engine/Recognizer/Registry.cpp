#include <Recognizer/Params.h>

#include <VObj/Modules/ModuleClasses.h>

namespace Recognizer {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<IRecognizerParams>(u"RecognizerParams"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Recognizer
