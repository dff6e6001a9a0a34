/*
 * Registers the XML and the JSON archive under their names; neither may be made on behalf of
 * stored data.
 */
#include "NamedArchives/JsonArchive.h"
#include "NamedArchives/XmlArchive.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CXmlArchive>(u"Kavari.XmlArchive", VObj::EStoredData::Refused),
    VObj::Creatable<CJsonArchive>(u"Kavari.JsonArchive", VObj::EStoredData::Refused),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
