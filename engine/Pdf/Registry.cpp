#include "Pdf/Document.h"
#include "Pdf/Finishing.h"
#include "Pdf/ImageFile.h"
#include "Pdf/LanguageFinder.h"
#include "Pdf/PdfReading.h"
#include "Pdf/TextLayers.h"

#include <VObj/Modules/ModuleClasses.h>

/// Stored data names none of these.
namespace PdfService {

static constinit const VObj::CClassEntry pdfClasses[] = {
    VObj::Creatable<CLanguageFinder>(u"Export.PdfLanguageFinder"),
    VObj::Creatable<CPdfFileOpener>(u"Image.PdfFileOpener"),
    VObj::Creatable<CPdfFinishing>(u"PdfService.Finishing"),
    VObj::Creatable<CPageTypeDetector>(u"PdfService.IPageTypeDetector"),
    VObj::Creatable<CPdfReading>(u"PdfService.Reading"),
    VObj::Creatable<CPdfTextLayers>(u"PdfService.TextLayers"),
};
VOBJ_MODULE_CLASSES(pdfClasses);

}  // namespace PdfService
