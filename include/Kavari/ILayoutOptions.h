#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// How the blocks of a page are kept in order. `UseSynthesisBlockOrder` has no effect.
class ILayoutOptions : public IOptionsBase<TLayoutOptions> {
public:
    virtual void CopyFrom(const ILayoutOptions& other) = 0;
};

}  // namespace Kavari
