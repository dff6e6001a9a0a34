#include "Document/PageObjects/PageObjectsTranslator.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry pageObjectsClasses[] = {
    VObj::Creatable<CPageObjects>(u"Kavari.PageObjects"),
    VObj::Creatable<CExtractedObjects>(u"Kavari.ExtractedObjects"),
    VObj::Creatable<CAnchor>(u"Kavari.Anchor"),
    VObj::Creatable<CBlackSeparator>(u"Kavari.BlackSeparator"),
    VObj::Creatable<CCheckmark>(u"Kavari.Checkmark"),
    VObj::Creatable<CDottedSeparator>(u"Kavari.DottedSeparator"),
    VObj::Creatable<CFace>(u"Kavari.Face"),
    VObj::Creatable<CInvertedZone>(u"Kavari.InvertedZone"),
    VObj::Creatable<CRasterComponent>(u"Kavari.RasterComponent"),
    VObj::Creatable<CRasterProperties>(u"Kavari.RasterProperties"),
    VObj::Creatable<CWhiteSeparator>(u"Kavari.WhiteSeparator"),
    VObj::Creatable<CWordFragment>(u"Kavari.WordFragment"),
    VObj::Creatable<CDPToEnginePageObjectsTranslator>(u"Kavari.DPToEnginePageObjectsTranslatorClass",
                                                      VObj::EStoredData::Refused),
};
VOBJ_MODULE_CLASSES(pageObjectsClasses);

}  // namespace Kavari
