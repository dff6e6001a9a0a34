#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// How the structured text of a page or document is built.
class ITextDocumentOptions : public IOptionsBase<TTextDocumentOptions> {
public:
    KAVARI_OPTION(int32_t, AlternativesQuality);
};

}  // namespace Kavari
