#include "Document/Processor/DetectedTextLanguages.h"
#include "Document/Processor/ImageDocumentSnapshot.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CDetectedTextLanguage>(u"Kavari.DetectedTextLanguage"),
    VObj::Creatable<CDetectedTextLanguagesStatistics>(u"Kavari.DetectedTextLanguagesStatistics"),
    VObj::Creatable<CImageDocumentSnapshotCreator>(u"Kavari.ImageDocumentSnapshotCreator"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
