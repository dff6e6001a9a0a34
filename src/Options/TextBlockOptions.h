/*
 * Keeps the values of the text block options and exposes them through generated accessors, with
 * the field table and the defaults supplied by two private overrides.
 */
#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/ITextBlockOptions.h>

namespace Kavari {

struct CTextBlockOptionsValues {
    // Empty at the start, so an attribute is off until it is set.
    VObj::CEnumSet<TTextBlockOptions> attributes;
    TSkewCorrectionMode skewCorrectionMode = TSkewCorrectionMode::AccordingToPage;
    // Starts with the full set, so a restriction is made by taking types out.
    VObj::CEnumSet<TAllowedParagraphType> allowedParagraphTypes = VObj::CEnumSet<TAllowedParagraphType>::All();
};

/// "Kavari.TextBlockOptions"
class CTextBlockOptions final : public TOptions<ITextBlockOptions, CTextBlockOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(SkewCorrectionMode, skewCorrectionMode)
    KAVARI_OPTION_FIELD(AllowedParagraphTypes, allowedParagraphTypes)

private:
    const COptionTable& Table() const override;
    const ITextBlockOptions* Defaults() const override;
};

}  // namespace Kavari
