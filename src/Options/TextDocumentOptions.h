/*
 * Keeps the two values of the text document options behind generated accessors and, besides the
 * table and the defaults, overrides a hook that corrects values after loading.
 */
#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/ITextDocumentOptions.h>

namespace Kavari {

struct CTextDocumentOptionsValues {
    // On from the start, the same state that AfterLoad gives to version 0.
    VObj::CEnumSet<TTextDocumentOptions> attributes{TTextDocumentOptions::RunLexicalAnalysis};
    int32_t alternativesQuality = 50;
};

class CTextDocumentOptions final : public TOptions<ITextDocumentOptions, CTextDocumentOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(AlternativesQuality, alternativesQuality)

private:
    const COptionTable& Table() const override;
    const ITextDocumentOptions* Defaults() const override;
    void AfterLoad(int32_t version, EStoredForm form) override;
};

}  // namespace Kavari
