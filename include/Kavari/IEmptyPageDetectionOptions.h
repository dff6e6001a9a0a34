#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// When a page counts as empty. Each limit and the margins count only while their switch is on.
class IEmptyPageDetectionOptions : public IOptionsBase<TEmptyPageDetectionOptions> {
public:
    // From 0 to 100; any other value is an internal error.
    KAVARI_OPTION(int32_t, MaxBlackPercentage);
    KAVARI_OPTION(int32_t, MaxAlphabetLetters);
    KAVARI_OPTION(int32_t, MaxTextObjects);

    // What is left out at the page's edges, in millimetres from 0 to 300; any other value is an internal error.
    KAVARI_OPTION(int32_t, LeftMargin);
    KAVARI_OPTION(int32_t, TopMargin);
    KAVARI_OPTION(int32_t, RightMargin);
    KAVARI_OPTION(int32_t, BottomMargin);
};

}  // namespace Kavari
