#include "Document/OldVersions/OldAuxData.h"
#include "Document/OldVersions/PLEImageDocumentLoader.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari::OldVersions {

static constinit const VObj::CClassEntry oldDocumentClasses[] = {
    VObj::Creatable<CBatchPageOldAuxDataSerializationInfo>(u"Kavari.BatchPageOldAuxDataSerializationInfo"),
    VObj::Singleton<PLE::CImageDocumentLoader>(u"Kavari.PalomirEngineImageDocumentLoader"),
};
VOBJ_MODULE_CLASSES(oldDocumentClasses);

}  // namespace Kavari::OldVersions
