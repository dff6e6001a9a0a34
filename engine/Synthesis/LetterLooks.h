#pragma once

#include "Synthesis/LetterClasses.h"

#include <Synthesis/Params.h>

namespace Synthesis {

/// What the letters of a document are set in, as far as the parameters want it found out.
class CLetterLooks {
public:
    CLetterLooks(const CSynthesisParams& synthesisParams, const CFontChoice& fontChoice,
                 const CDocumentFacts& documentFacts, const CLetterClasses& letterClasses);

    /// What is found out; all else is left alone.
    static constexpr TextLayout::CCharParamSet Fields{TextLayout::ECharParam::FontName, TextLayout::ECharParam::Size,
                                                      TextLayout::ECharParam::Bold, TextLayout::ECharParam::Italic};
    TextLayout::CCharParams Get(int32_t letterClass, EScript script) const;
    /// The font that a page's own file names, or an allowed one in its place.
    VObj::CUnicodeString Replace(VObj::CUnicodeStringView fileFont, EScript script) const;

    bool Wants(TFontFormatting formatting) const { return params.fontFormatting.Has(formatting); }

private:
    const CSynthesisParams& params;
    const CFontChoice& fonts;
    const CDocumentFacts& facts;
    const CLetterClasses& classes;

    EFace ChooseFace(EFace found) const;
};

}  // namespace Synthesis
