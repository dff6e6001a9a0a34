#pragma once

#include "Synthesis/LetterClasses.h"

namespace Synthesis {

/// Which letters of a paragraph are bold and italic, word by word.
struct CWordLooks {
    std::vector<char> isBold;
    std::vector<char> isItalic;

    /// Up to where letters look like the one at the beginning.
    int32_t FindEnd(int32_t begin, int32_t limit) const;
};

/// Against the document's ordinary strokes. The page's scale belongs to the facts.
CWordLooks FindWordLooks(const TextLayout::CParagraph& paragraph, const CParagraphFacts& facts,
                         const CLetterClasses& classes, int32_t letterClass, double scale);

/// Which characters are small numbers above their line, as the signs of footnotes are.
std::vector<char> FindRaisedNumbers(const TextLayout::CParagraph& paragraph);

}  // namespace Synthesis
