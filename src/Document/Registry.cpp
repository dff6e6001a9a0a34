#include "Document/Batch/Batch.h"
#include "Document/DocumentSynthesis/TextDocumentMarks.h"
#include "Document/DocumentSynthesis/TextStyleNameTool.h"
#include "Document/Page/OcrLanguagesStorage.h"
#include "Document/Page/PageImageInfo.h"
#include "Document/Page/PageViews.h"
#include "Document/Pages/BatchPagesArrayImpl.h"
#include "Document/Pages/BlockTextAccess.h"
#include "Document/Pdf/PdfAttachment.h"
#include "Document/Processor/BatchSupport.h"
#include "Document/Storage/BatchPageStorageAuxData.h"
#include "Document/Storage/DocumentPageStoredData.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CBatch>(u"Kavari.Document", VObj::EStoredData::Refused),
    VObj::Singleton<CBatchSupport>(u"Kavari.DocumentSupport"),
    VObj::Creatable<CBatchPagesArrayImpl>(u"Kavari.DocumentPagesArray"),
    VObj::Creatable<CBatchPageStorageAuxData>(u"Kavari.BatchPageStorageAuxData"),
    VObj::Creatable<CSerializableDocumentAuxData>(u"Kavari.SerializableDocumentAuxData"),
    VObj::Creatable<CDocumentPageStoredData>(u"Kavari.DocumentPageStoredData"),
    VObj::Creatable<COcrLanguagesStorage>(u"Kavari.OcrLanguagesStorage"),
    VObj::Creatable<CBlockTextAccess>(u"Kavari.BlockTextAccess", VObj::EStoredData::Refused),
    VObj::Creatable<CBatchPageCreateEventImpl>(u"Kavari.CreatePageEvent"),
    VObj::Creatable<CDocumentPageSourceImageInfoImpl>(u"Kavari.DocumentPageSourceImageInfo"),
    VObj::Creatable<CPdfAttachmentAddedByUser>(u"Kavari.PdfAttachmentAddedByUser"),
    VObj::Creatable<CTextDocumentPageIdProperty>(u"Kavari.TextDocumentPageIdProperty"),
    VObj::Creatable<CTextDocumentRecognizedTextIdProperty>(u"Kavari.RecognizedTextIdProperty"),
    VObj::Creatable<CTextStyleNameTool>(u"Kavari.TextStyleNameTool"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
