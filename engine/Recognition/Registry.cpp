#include "Recognition/ProcessingSession.h"
#include "Recognition/RecognizerSession.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Recognition {

/// The same under another name: a type is registered once.
class CPdfRecognizerSession final : public CRecognizerSession {};

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CPdfRecognizerSession>(u"Brisca.RecognizerSession", VObj::EStoredData::Refused),
    VObj::Creatable<CDocumentProcessing>(u"DocumentProcessing.DocumentProcessing", VObj::EStoredData::Refused),
    VObj::Creatable<CMultithreadRecognizerSessionCreator>(u"MultithreadRecognizerSessionCreator",
                                                          VObj::EStoredData::Refused),
    VObj::Creatable<CRecognizerSession>(u"RecognizerSession", VObj::EStoredData::Refused),
    VObj::Creatable<CRecognizerInfo>(u"TypographicRecognizerInfo", VObj::EStoredData::Refused),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Recognition
