#pragma once

#include "Recognition/Texts/CoveredPage.h"

#include <TextLayout/RecognizedText.h>
#include <tesseract/resultiterator.h>

namespace Recognition {

struct CUnsureLine {
    VObj::CRect rect;
    /// How sure the engine is of its words, in percent.
    int32_t confidence = 0;
    /// As the engine has read it, with a line feed at its end.
    VObj::CUnicodeString text;
};

/// The lines with a word that the engine is less sure of than that, in percent.
VObj::CArray<CUnsureLine> FindUnsureLines(const tesseract::ResultIterator& start, float unsure);

/// One line of a block on a page that is so many times as large. What others reach into it is taken out: where the
/// engine has misjudged a line, it reads words of the next one with it.
CCoveredPage CutOutLine(const CCoveredPage& block, const VObj::CRect& line,
                        const VObj::CArray<TextLayout::CRecognizedLine>& lines, int32_t scale);

}  // namespace Recognition
