#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// What is assumed of the texts in text blocks. `ForceDetectInversion` has no effect, as light letters are always read.
/// Of the skew correction modes `Never` is the same as `AccordingToPage`.
class ITextBlockOptions : public IOptionsBase<TTextBlockOptions> {
public:
    KAVARI_OPTION(TSkewCorrectionMode, SkewCorrectionMode);
    KAVARI_OPTION(VObj::CEnumSet<TAllowedParagraphType>, AllowedParagraphTypes);

    virtual void CopyFrom(const ITextBlockOptions& other) = 0;
};

}  // namespace Kavari
