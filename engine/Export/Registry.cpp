/*
 * Declares which classes this module can create, and passes the table to the module macro. The
 * serializer, the date helper and the profile storage are listed under names spelled out here and
 * refuse stored data, while the parameter objects are listed by their interface alone. A class
 * that is to be created through the module needs a line in the table.
 */
#include "Export/ParamsXmlSerializer.h"
#include "Export/PdfDateTimeHelper.h"
#include "Export/PdfParamsStorage.h"

#include <Export/BookParams.h>
#include <Export/PdfParams.h>
#include <Export/ScanParams.h>
#include <Export/SheetParams.h>
#include <Export/TextParams.h>
#include <Export/WordParams.h>

#include <VObj/Modules/ModuleClasses.h>

namespace Export {

// Being constinit, the table is complete before any code runs, so it does not depend on the order
// in which static objects are set up.
static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CParamsXmlSerializer>(u"Export.ParamsXmlSerializer", VObj::EStoredData::Refused),
    VObj::Creatable<CPdfDateTimeHelper>(u"Export.PdfDateTimeHelper", VObj::EStoredData::Refused),
    VObj::Creatable<CPdfParamsStorage>(u"Export.PdfParamsStorageClass", VObj::EStoredData::Refused),

    VObj::Creatable<IAltoExportParams>(),
    VObj::Creatable<IDjvuExportParams>(),
    VObj::Creatable<IEbookExportParams>(),
    VObj::Creatable<IHTMLExportParams>(),
    VObj::Creatable<IImageProcessingSettings>(),
    VObj::Creatable<IJsonExportParams>(),
    VObj::Creatable<IPPTExportParams>(),
    VObj::Creatable<IPdfExportParams>(),
    VObj::Creatable<IPdfOutlineParams>(),
    VObj::Creatable<IPdfPicturesParams>(),
    VObj::Creatable<IPictureExportParams>(),
    VObj::Creatable<IRTFExportParams>(),
    VObj::Creatable<IResolutionParams>(),
    VObj::Creatable<ITextExportParams>(),
    VObj::Creatable<IXLExportParams>(),
    VObj::Creatable<IXMLExportParams>(),
    VObj::Creatable<IXpsExportParams>(),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Export
