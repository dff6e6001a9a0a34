#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

class IOcrLanguage;

/// Kept without effect: business cards are read as other pages are.
class IBusinessCardSynthesisOptions : public IOptionsBase<TBusinessCardSynthesisOptions> {
public:
    /// Set as a copy. An equal language changes nothing.
    virtual const IOcrLanguage& GetLanguage() const = 0;
    virtual void SetLanguage(const IOcrLanguage& language) = 0;
};

}  // namespace Kavari
