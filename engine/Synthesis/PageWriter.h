#pragma once

#include "Synthesis/DocumentColors.h"
#include "Synthesis/DocumentStyles.h"
#include "Synthesis/WordLooks.h"

#include <TextLayout/IPageData.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextStorage.h>

namespace Synthesis {

/// Gives the texts of supplied pages what was found out about them.
class CPageWriter {
public:
    CPageWriter(const CDocumentFacts& documentFacts, const CDocumentPlan& documentPlan, const CLetterLooks& letterLooks,
                CDocumentStyles& documentStyles, const CSynthesisParams& synthesisParams)
        : facts(documentFacts),
          plan(documentPlan),
          looks(letterLooks),
          styles(documentStyles),
          params(synthesisParams),
          colors(synthesisParams) {}

    /// The page by its place in the facts.
    void Write(std::size_t index, TextLayout::IPageData& data);

private:
    struct CSeenLetters;

    const CDocumentFacts& facts;
    const CDocumentPlan& plan;
    const CLetterLooks& looks;
    CDocumentStyles& styles;
    const CSynthesisParams& params;
    CDocumentColors colors;
    /// The paragraph after one that begins with bold words, as its own first ones may then be, too.
    std::size_t nextAfterBoldBeginning = SIZE_MAX;

    void WriteText(TextLayout::IText& text, std::size_t begin, std::size_t end);
    TextLayout::CParagraph Format(const TextLayout::CParagraph& old, std::size_t index, bool hasFileFonts);
    bool LacksLooks(const TextLayout::CCharParams& letter) const;
    TextLayout::CParagraph FormatTyped(const TextLayout::CParagraph& old);
    CWordLooks FindLooksOfWords(const TextLayout::CParagraph& old, std::size_t index);
    CSeenLetters FindSeen(const TextLayout::CParagraph& old, const CParagraphFacts& paragraph, bool hasFileFonts);
    TextLayout::TRuns<TextLayout::CCharParams> FormatLetters(const TextLayout::CParagraph& old,
                                                             const CSeenLetters& seen, std::size_t index,
                                                             bool hasFileFonts);
    TextLayout::CCharParams KeepByHand(const TextLayout::CCharParams& old, TextLayout::CCharParams found,
                                       const TextLayout::CParagraphStyle& style);
    void MarkBreaks(TextLayout::CParagraph& paragraph, std::size_t index) const;
    void WriteStructure(std::size_t index, TextLayout::IPageData& data) const;
};

}  // namespace Synthesis
