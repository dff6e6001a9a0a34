#include "Document/Batch/Batch.h"
#include "Document/Page/BatchPageStorageAuxData.h"
#include "Document/Page/DocumentPageStoredData.h"
#include "Document/Page/PageImageInfo.h"
#include "Document/Page/PageViews.h"
#include "Document/Pages/BatchPagesArrayImpl.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CBatch>(u"Kavari.Document", VObj::EStoredData::Refused),
    VObj::Creatable<CBatchPagesArrayImpl>(u"Kavari.DocumentPagesArray"),
    VObj::Creatable<CBatchPageStorageAuxData>(u"Kavari.BatchPageStorageAuxData"),
    VObj::Creatable<CDocumentPageStoredData>(u"Kavari.DocumentPageStoredData"),
    VObj::Creatable<CBatchPageCreateEventImpl>(u"Kavari.CreatePageEvent"),
    VObj::Creatable<CDocumentPageSourceImageInfoImpl>(u"Kavari.DocumentPageSourceImageInfo"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
