/*
 * Registers what the module can make by name: parameter objects, the page services, the extraction
 * factory and the validation services. It holds just a constant table and the macro that hands the
 * table over.
 */
#include "Lorvane/ObjectsExtraction.h"
#include "Lorvane/PageServicesValidationServices.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Lorvane {

// The two classes of this folder, which declare no fields, are refused for stored data. The other
// entries leave that argument at its default.
static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<IDoublePageSplitDetectionParams>(u"Lorvane.DoublePageSplitDetectionParams"),
    VObj::Creatable<IEmptyPageDetectionParams>(u"Lorvane.EmptyPageDetectionParams"),
    VObj::Creatable<CObjectsExtraction>(u"Lorvane.ObjectsExtraction", VObj::EStoredData::Refused),
    VObj::Creatable<IObjectsExtractionParams>(u"Lorvane.ObjectsExtractionParams"),
    VObj::Creatable<IOrientationDetectionParams>(u"Lorvane.OrientationDetectionParams"),
    VObj::Creatable<IPageAnalysisParams>(u"Lorvane.PageAnalysisParams"),
    VObj::Creatable<IPageServices>(u"Lorvane.PageServices"),
    VObj::Creatable<CPageServicesValidationServices>(u"Lorvane.PageServicesValidationServices",
                                                     VObj::EStoredData::Refused),
    VObj::Creatable<IPreprocessingExtractionParams>(u"Lorvane.PreprocessingExtractionParams"),
    VObj::Creatable<ITableAnalysisParams>(u"Lorvane.TableAnalysisParams"),
    VObj::Creatable<ITextTypeDetectionParams>(u"Lorvane.TextTypeDetectionParams"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Lorvane
