#include "ImageDocument/FolderDocumentStorage.h"

#include <ImageDocument/Params.h>

#include <VObj/Modules/ModuleClasses.h>

namespace ImageDocument {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CFolderDocumentStorage>(u"DocumentProcessing.FolderDocumentStorage", VObj::EStoredData::Refused),
    VObj::Creatable<IDocumentCreationParams>(u"ImageDocument.DocumentCreationParams"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace ImageDocument
