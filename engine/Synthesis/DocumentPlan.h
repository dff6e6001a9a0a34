#pragma once

#include "Synthesis/LetterClasses.h"

#include <Synthesis/Params.h>
#include <TextLayout/IDocumentGlobalData.h>

namespace Synthesis {

/// What a paragraph is, and how it is set.
struct CParagraphPlan {
    TextLayout::EStyleRole role = TextLayout::EStyleRole::Text;
    /// That of a heading; -1 for others.
    int32_t level = -1;
    /// The paragraph style that somebody has chosen; null for none.
    VObj::CGuid chosenStyle;
    TextLayout::CParagraphFormat format;
    /// Of a running title: whether it stands above the text.
    bool isAbove = false;
    /// Whether it stands in a table that is a running title.
    bool isInTitleTable = false;
    /// The place of the paragraph that continues it; 0 for none.
    std::size_t next = 0;
};

/// What a document already says of pages that are not worked on now.
struct CKnownDocument {
    /// The usual letters first; none for a document that begins anew.
    VObj::CArray<CLetterClass> classes;
    VObj::CArray<TextLayout::CRunningTitle> titles;
};

/// Decides what the paragraphs of a document are, one question after the other.
class CDocumentPlan {
public:
    /// The styles are asked for those that were given by hand.
    CDocumentPlan(const CDocumentFacts& documentFacts, const CSynthesisParams& synthesisParams, CKnownDocument known,
                  const TextLayout::IStyleCollection& documentStyles);

    const CParagraphPlan& Get(std::size_t paragraph) const { return plans[paragraph]; }
    const CLetterClasses& GetClasses() const noexcept { return classes; }
    const VObj::CArray<TextLayout::CRunningTitle>& GetTitles() const noexcept { return titles; }
    /// The footnotes of a page, each with its paragraphs.
    const VObj::CArray<VObj::CArray<std::size_t>>& GetFootnotes(std::size_t page) const { return footnotes[page]; }

private:
    const CDocumentFacts& facts;
    const CSynthesisParams& params;
    const TextLayout::IStyleCollection& styles;
    CLetterClasses classes;
    VObj::CArray<CParagraphPlan> plans;
    VObj::CArray<TextLayout::CRunningTitle> titles;
    VObj::CArray<VObj::CArray<VObj::CArray<std::size_t>>> footnotes;
    /// Paragraphs of the main text of which nothing is known yet.
    std::vector<char> isOpen;

    bool Wants(TSynthesisFlag step) const;
    bool CanBe(std::size_t paragraph, Kavari::TAllowedParagraphType type) const;
    void Settle(std::size_t paragraph, TextLayout::EStyleRole role);

    void TakeStylesByHand();
    void FindTables();
    void FindRunningTitles(VObj::CArray<TextLayout::CRunningTitle> known);
    void FindContents();
    void FindCaptions();
    void FindHeadings();
    void FindFootnotes();
    void FindLists();
    void FindFormats();
    void FindContinuations();
    bool GoesOn(std::size_t end, std::size_t next) const;
};

}  // namespace Synthesis
