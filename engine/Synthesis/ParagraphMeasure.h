#pragma once

#include "Synthesis/DocumentFacts.h"

#include <DocumentProcessing/Blocks.h>
#include <TextLayout/Paragraph.h>

#include <map>

namespace Synthesis {

/// Sees the lines of a text as those of an upright page that is read from left to right.
class CUprightTexts {
public:
    CUprightTexts(DocumentProcessing::ETurn blockTurn, bool isMirrored, VObj::CSize pageSize)
        : turn(blockTurn), isRightToLeft(isMirrored), size(pageSize) {}

    const TextLayout::CRecognizedText& Get(const std::shared_ptr<const TextLayout::CRecognizedText>& text);
    VObj::CRect Turn(const VObj::CRect& rect) const;

private:
    const DocumentProcessing::ETurn turn;
    const bool isRightToLeft;
    const VObj::CSize size;
    std::map<std::shared_ptr<const TextLayout::CRecognizedText>, TextLayout::CRecognizedText> changed;
};

/// Measures paragraphs by the letters that were read on the page.
class CParagraphMeasure {
public:
    /// The scale is that of the page.
    CParagraphMeasure(CUprightTexts& uprightTexts, double pageScale) : texts(uprightTexts), scale(pageScale) {}

    /// Nothing for a paragraph that has no such letters.
    VObj::COptional<CParagraphFacts> Measure(const TextLayout::CParagraph& paragraph, bool hasFileFonts) const;

private:
    CUprightTexts& texts;
    const double scale;

    void AddLine(const TextLayout::TRuns<TextLayout::CRecognizedPlace>& places, CParagraphFacts& facts,
                 TextLayout::CLook& look) const;
    double FindTextLeft(const TextLayout::CParagraph& paragraph, const CParagraphFacts& facts) const;
    bool BeginsRaised(const TextLayout::CParagraph& paragraph, const CParagraphFacts& facts) const;
};

/// An empty rectangle adds nothing, and anything makes a new one of it.
inline void Unite(VObj::CRect& frame, const VObj::CRect& rect) {
    if (frame.IsEmpty()) {
        frame = rect;
    } else if (!rect.IsEmpty()) {
        frame = {std::min(frame.left, rect.left), std::min(frame.top, rect.top), std::max(frame.right, rect.right),
                 std::max(frame.bottom, rect.bottom)};
    }
}

}  // namespace Synthesis
