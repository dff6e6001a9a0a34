/*
 * Holds the layout options, whose one field is a set of switches; in a newly made record
 * UseSynthesisBlockOrder is the one switch that is set.
 */
#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/ILayoutOptions.h>

namespace Kavari {

struct CLayoutOptionsValues {
    VObj::CEnumSet<TLayoutOptions> attributes{TLayoutOptions::UseSynthesisBlockOrder};
};

/// "Kavari.LayoutOptions"
class CLayoutOptions final : public TOptions<ILayoutOptions, CLayoutOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)

private:
    const COptionTable& Table() const override;
    const ILayoutOptions* Defaults() const override;
};

}  // namespace Kavari
