#include "DocumentProcessing/LanguageServices.h"
#include "DocumentProcessing/TableBlock.h"

#include <VObj/Modules/ModuleClasses.h>

namespace DocumentProcessing {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<IBarcodeBlock>(u"DocumentProcessing.BarcodeBlock"),
    VObj::Creatable<ICheckmarkBlock>(u"DocumentProcessing.CheckmarkBlock"),
    VObj::Creatable<IContainerBlock>(u"DocumentProcessing.ContainerBlock"),
    VObj::Creatable<IGroupCheckmarkBlock>(u"DocumentProcessing.GroupCheckmarkBlock"),
    VObj::Creatable<CLanguageServices>(u"DocumentProcessing.LanguageServices", VObj::EStoredData::Refused),
    VObj::Creatable<ILayout>(u"DocumentProcessing.Layout"),
    VObj::Creatable<CParamsScriptInterpreter>(u"DocumentProcessing.ParamsScriptInterpreter",
                                              VObj::EStoredData::Refused),
    VObj::Creatable<IRasterPictureBlock>(u"DocumentProcessing.RasterPictureBlock"),
    VObj::Creatable<ISeparatorBlock>(u"DocumentProcessing.SeparatorBlock"),
    VObj::Creatable<ISeparatorsBoxBlock>(u"DocumentProcessing.SeparatorsBoxBlock"),
    VObj::Creatable<CTableBlock>(u"DocumentProcessing.TableBlock"),
    VObj::Creatable<ITextBlock>(u"DocumentProcessing.TextBlock"),
    VObj::Creatable<ITextBlockParams>(u"DocumentProcessing.TextBlockParams"),
    VObj::Creatable<IVectorPictureBlock>(u"DocumentProcessing.VectorPictureBlock"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace DocumentProcessing
