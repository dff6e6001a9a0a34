#include "Export/PdfDateTimeHelper.h"
#include "Export/PdfParamsStorage.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Export {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CPdfDateTimeHelper>(u"Export.PdfDateTimeHelper", VObj::EStoredData::Refused),
    VObj::Creatable<CPdfParamsStorage>(u"Export.PdfParamsStorageClass", VObj::EStoredData::Refused),
    VObj::Creatable<CPdfPicturesParams>(u"Export.PdfPicturesParams"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Export
