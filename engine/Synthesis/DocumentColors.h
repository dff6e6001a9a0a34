#pragma once

#include "Synthesis/DocumentFacts.h"

#include <Synthesis/Params.h>

namespace Synthesis {

/// A word of a page, with how thick its strokes are, in pixels; 0 where nobody has measured it.
struct CSeenWord {
    TextLayout::CWordColors colors;
    int32_t letterCount = 0;
    double stroke = 0;
};
CPageLight FindLight(const VObj::CArray<CSeenWord>& words);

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
