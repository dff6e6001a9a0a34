/*
 * Lets the module create the file format detector by its name, with stored data refused.
 */
#include "ExportSupport/FileFormatDetector.h"

#include <VObj/Modules/ModuleClasses.h>

namespace ExportUtils {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CFileFormatDetector>(u"ExportSupport.Utils.FileFormatDetector", VObj::EStoredData::Refused),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace ExportUtils
