#pragma once

#include <Ocr/IRecognizerSession.h>
#include <Synthesis/Params.h>
#include <TextLayout/IDocumentSupplier.h>

namespace Synthesis {

/// "Synthesis.TextSynthezer": finds out what the paragraphs of recognised pages are and what they look like, and gives
/// the document styles for them.
///
/// Neither letters nor the beginnings of paragraphs change, except that a hyphen becomes U+00AC that only the line's
/// end asked for. What somebody has formatted by hand stays, and so do styles that somebody named. Pages that have not
/// changed since the last run come out as they are.
class ITextSynthezer : public virtual VObj::IObject {
public:
    /// Works on the pages that can be supplied, with what was found out about the others before; without any it changes
    /// nothing. A run that is stopped leaves each page as it was or done. The global data are committed in any case,
    /// unless an error gets in the way.
    virtual void Synthesize(TextLayout::IDocumentSupplier& document, const CSynthesisParams& params,
                            const ISynthesisFontFactories& fonts, const Ocr::CProgress& progress) = 0;
};

}  // namespace Synthesis
