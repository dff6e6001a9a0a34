/*
 * Holds the attributes and mode of orientation detection in a plain record, with getters and
 * setters that announce a change only when the value differs. The table in the source file names
 * the same fields.
 */
#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/IOrientationDetectionOptions.h>

namespace Kavari {

struct COrientationDetectionOptionsValues {
    // Starts empty, so no attribute is on until a setter, copy, reset or load brings one.
    VObj::CEnumSet<TOrientationDetectionOptions> attributes;
    TOrientationDetectionMode mode = TOrientationDetectionMode::Normal;
};

/// "Kavari.OrientationDetectionOptions"
class COrientationDetectionOptions final
    : public TOptions<IOrientationDetectionOptions, COrientationDetectionOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(Mode, mode)

private:
    const COptionTable& Table() const override;
    const IOrientationDetectionOptions* Defaults() const override;
};

}  // namespace Kavari
