#pragma once

#include "Synthesis/DocumentFacts.h"

#include <Synthesis/Params.h>

namespace Synthesis {

/// How many letters have been seen in which colours.
using CSeenColors = VObj::CMap<TextLayout::CWordColors, int32_t>;
/// Of a page.
CPageLight FindLight(const CSeenColors& seen);

/// Finds out which letters have a colour that a reader would name. Black ink on paper has none, whatever scanners,
/// shadows and compression have made of it.
class CDocumentColors {
public:
    explicit CDocumentColors(const CSynthesisParams& synthesisParams) : params(synthesisParams) {}

    /// Those of a paragraph's letters and of the ground behind them; empty when nobody has measured any. Drawn letters
    /// have exactly the colours that are seen. Where all ink is black, grey letters are only faint.
    TextLayout::TRuns<TextLayout::CWordColors> Find(const TextLayout::CParagraph& paragraph, const CPageFacts& page,
                                                    bool isDrawn, bool mayBeGray);

private:
    const CSynthesisParams& params;
    /// What looks alike gets one colour throughout the document.
    VObj::CArray<Kavari::CBlockColor> known;

    static TextLayout::CWordColors Clean(const TextLayout::CWordColors& seen, const CPageLight& light,
                                         const CColorDetection& wanted, bool isDrawn);
    Kavari::CBlockColor Share(Kavari::CBlockColor color, int32_t tolerance);
};

}  // namespace Synthesis
