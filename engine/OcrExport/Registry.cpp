#include "OcrExport/Exporter.h"
#include "OcrExport/Pdf/PdfExporter.h"
#include "OcrExport/Pdf/PdfImageWriter.h"

#include <VObj/Modules/ModuleClasses.h>

namespace OcrExport {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CPdfImageWriter>(u"Image.PdfFileWriter", VObj::EStoredData::Refused),
    VObj::Creatable<CExporter>(u"OCRExport.Exporter", VObj::EStoredData::Refused),
    VObj::Creatable<CPdfExporter>(u"OCRExport.PDFExporter", VObj::EStoredData::Refused),
    VObj::Creatable<CPdfPageTask>(u"OCRExport.PdfPageTask"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace OcrExport
