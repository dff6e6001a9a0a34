#pragma once

#include "OcrExport/Page/FlowingText.h"

namespace OcrExport {

/// Reads the paragraphs of a page with their lines and words, and without what is hidden.
class CParagraphReader {
public:
    /// All pointers may be null.
    CParagraphReader(TextLayout::ITextVariantsStorage* otherReadings, const CReadingRules& readingRules,
                     const TextLayout::IStyleCollection* documentStyles, VObj::CArray<VObj::CRect> hidden,
                     int32_t pageResolution, const CPageChanges& textChanges)
        : readings(otherReadings),
          rules(readingRules),
          styles(documentStyles),
          hiddenTexts(std::move(hidden)),
          resolution(pageResolution),
          changes(textChanges) {}

    /// Without lines if nothing of it is to be seen. What somebody has typed stands in the room.
    CParagraph Read(const TextLayout::CParagraph& source, const CBlock& block, const VObj::CRect& room,
                    const Export::CTextPosition& place) const;
    bool IsHidden(const VObj::CRect& rect) const {
        return std::ranges::any_of(hiddenTexts, [&](const VObj::CRect& hidden) { return Touches(rect, hidden); });
    }

private:
    TextLayout::ITextVariantsStorage* const readings;
    const CReadingRules& rules;
    const TextLayout::IStyleCollection* const styles;
    const VObj::CArray<VObj::CRect> hiddenTexts;
    const int32_t resolution;
    const CPageChanges changes;

    TextLayout::CPlacedText FindVisible(TextLayout::CPlacedText source) const;
    VObj::CArray<CParagraphChange> FindChanges(const TextLayout::CParagraph& source, const CBlock& block,
                                               Export::CTextPosition from) const;
    void TakeStyle(const VObj::CGuid& id, CParagraph& read) const;
    CLine ReadLine(const TextLayout::CPlacedText& source, int32_t from, int32_t to, const CBlock& block) const;
    void AddWords(CLine& line, const CBlock& block) const;
    void TakeKnowledge(const TextLayout::CParagraph& source, int32_t lineStart, CLine& line, CWord& word) const;
};

}  // namespace OcrExport
