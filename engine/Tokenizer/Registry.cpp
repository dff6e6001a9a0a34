#include "Tokenizer/Analyser.h"

#include <VObj/Modules/ModuleClasses.h>

/// The engine's own module lists the name, so that this one is opened for it.
namespace NlpTokenizer {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CAnalyser>(u"NLPTokenizer.Analyser", VObj::EStoredData::Refused),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace NlpTokenizer
