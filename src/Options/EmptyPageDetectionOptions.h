#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/IEmptyPageDetectionOptions.h>

namespace Kavari {

struct CEmptyPageDetectionOptionsValues {
    VObj::CEnumSet<TEmptyPageDetectionOptions> attributes{TEmptyPageDetectionOptions::UseMaxAlphabetLetters,
                                                          TEmptyPageDetectionOptions::UseMaxTextObjects};
    int32_t maxBlackPercentage = 0;
    int32_t maxAlphabetLetters = 2;
    int32_t maxTextObjects = 20;
    int32_t leftMargin = 0;
    int32_t topMargin = 0;
    int32_t rightMargin = 0;
    int32_t bottomMargin = 0;
};

/// "Kavari.EmptyPageDetectionOptions"
class CEmptyPageDetectionOptions final : public TOptions<IEmptyPageDetectionOptions, CEmptyPageDetectionOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_CHECKED_OPTION_FIELD(MaxBlackPercentage, maxBlackPercentage, IsIn<MaxLimit>(value))
    KAVARI_CHECKED_OPTION_FIELD(MaxAlphabetLetters, maxAlphabetLetters, IsIn<MaxLimit>(value))
    KAVARI_CHECKED_OPTION_FIELD(MaxTextObjects, maxTextObjects, IsIn<MaxLimit>(value))
    KAVARI_CHECKED_OPTION_FIELD(LeftMargin, leftMargin, IsIn<MaxMargin>(value))
    KAVARI_CHECKED_OPTION_FIELD(TopMargin, topMargin, IsIn<MaxMargin>(value))
    KAVARI_CHECKED_OPTION_FIELD(RightMargin, rightMargin, IsIn<MaxMargin>(value))
    KAVARI_CHECKED_OPTION_FIELD(BottomMargin, bottomMargin, IsIn<MaxMargin>(value))

private:
    static constexpr int32_t MaxLimit = 100;
    static constexpr int32_t MaxMargin = 300;

    template <int32_t Max>
    static bool IsIn(int32_t value) {
        return value >= 0 && value <= Max;
    }
    /// A stored value beyond its range would be refused by every copy of the options.
    template <int32_t Max>
    static bool Clamp(int32_t& value) {
        value = std::clamp(value, 0, Max);
        return true;
    }
    const COptionTable& Table() const override;
    const IEmptyPageDetectionOptions* Defaults() const override;
};

}  // namespace Kavari
