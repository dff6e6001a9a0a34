#pragma once

#include "OptionKernel/OptionsObject.h"
#include "Options/OcrLanguageField.h"

#include <Kavari/IBusinessCardSynthesisOptions.h>

namespace Kavari {

struct CBusinessCardSynthesisOptionsValues {
    VObj::CEnumSet<TBusinessCardSynthesisOptions> attributes;
    COcrLanguageField language{u"English"};
};

/// "Kavari.BusinessCardSynthesisOptions"
class CBusinessCardSynthesisOptions final
    : public TOptions<IBusinessCardSynthesisOptions, CBusinessCardSynthesisOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_LANGUAGE(language)

private:
    const COptionTable& Table() const override;
    const IBusinessCardSynthesisOptions* Defaults() const override;
};

}  // namespace Kavari
