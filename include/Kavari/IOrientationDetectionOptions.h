#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// How it is found out which way up a page is. `CorrectOrientationDetectTextReadingType` and the mode have no effect.
class IOrientationDetectionOptions : public IOptionsBase<TOrientationDetectionOptions> {
public:
    KAVARI_OPTION(TOrientationDetectionMode, Mode);
};

}  // namespace Kavari
