/*
 * Declares the MRC settings of PDF export: a struct with the values, and a class that exposes them
 * and plugs into the shared options base. The base gets at the details through the private
 * overrides, which supply the field table, the defaults, the built-in values and a step after
 * loading.
 */
#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/Export/IPdfExportOptions.h>

namespace Kavari {

struct CPdfMrcExportOptionsValues {
    /// A new object has none, unlike one that was reset.
    VObj::CEnumSet<TPdfMrcExportOptions> attributes;
    CColor backgroundColor{0xFFFFFFFF};
    CColor textColor{0xFFFFFFFF};
    int32_t backgroundDownsamplingFactor = 2;
    int32_t colorDownsamplingFactor = 4;
    int32_t qualityAdjustment = 0;
    TPdfMrcApplyStrategy mrcApplyStrategy = TPdfMrcApplyStrategy::Strict;
};

class CPdfMrcExportOptions final : public TOptions<IPdfMrcExportOptions, CPdfMrcExportOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(BackgroundColor, backgroundColor)
    KAVARI_OPTION_FIELD(TextColor, textColor)
    KAVARI_CHECKED_OPTION_FIELD(BackgroundDownsamplingFactor, backgroundDownsamplingFactor, IsFactor(value))
    KAVARI_CHECKED_OPTION_FIELD(ColorDownsamplingFactor, colorDownsamplingFactor, IsFactor(value))
    KAVARI_OPTION_FIELD(QualityAdjustment, qualityAdjustment)
    KAVARI_OPTION_FIELD(MrcApplyStrategy, mrcApplyStrategy)

private:
    // Used by the setters' check and by the clamping in Table, so both ways in keep the same upper
    // limit.
    static constexpr int32_t MaxFactor = 20;

    // Both ends are allowed: 1 and 20 pass, 0 and 21 don't.
    static bool IsFactor(int32_t value) { return value >= 1 && value <= MaxFactor; }
    const COptionTable& Table() const override;
    const IPdfMrcExportOptions* Defaults() const override;
    CValues BuiltIn() const override;
    void AfterLoad(int32_t version, EStoredForm form) override;
};

}  // namespace Kavari
