#include "Tokenizer/Analyser.h"

#include <VObj/Modules/ModuleClasses.h>

namespace NlpTokenizer {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CAnalyser>(u"NLPTokenizer.Analyser", VObj::EStoredData::Refused),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace NlpTokenizer
