#pragma once

#include "Synthesis/LetterClasses.h"

namespace Synthesis {

/// Finds headings by their letters, or else by the white around them, and gives all of one kind the same level.
class CHeadings {
public:
    /// Only paragraphs that are marked can be headings.
    CHeadings(const CDocumentFacts& documentFacts, const CLetterClasses& letterClasses,
              const std::vector<char>& canBeHeading);

    /// From 1 on; 0 for what is no heading.
    int32_t GetLevel(std::size_t paragraph) const { return levels[paragraph]; }

private:
    /// How paragraphs of one kind are used that can be headings: those in letters of one class, or the lines in them
    /// that only white sets apart.
    struct CUse {
        int64_t letters = 0;
        int64_t headingLetters = 0;
        int32_t count = 0;
        /// The place of the first heading.
        std::size_t first = 0;
        /// How many lead to a text or stand not right below a larger heading, and in no address.
        int32_t titleCount = 0;
        /// From 1 on; 0 where nobody knows.
        int32_t depth = 0;
        /// 0 for other texts. None while nobody knows.
        VObj::COptional<int32_t> level;
    };

    const CDocumentFacts& facts;
    const CLetterClasses& classes;
    VObj::CArray<int32_t> levels;
    /// Those of each class of letters, of its lines in capitals and in colour, and behind them those of lines set
    /// apart.
    VObj::CArray<CUse> uses;
    std::vector<char> isSetApart;
    std::vector<char> isInCapitals;
    /// Other than most letters of the document.
    std::vector<char> isColored;
    /// Of each page; a title page is mostly headings.
    std::vector<char> hasText;

    std::size_t GetUse(std::size_t paragraph) const {
        const std::size_t kind = (isSetApart[paragraph] != 0 ? 4u : 0u) + (isColored[paragraph] != 0 ? 2u : 0u) +
                                 (isInCapitals[paragraph] != 0 ? 1u : 0u);
        return static_cast<std::size_t>(classes.GetClassOf(paragraph)) + kind * classes.Get().size();
    }
    CUse& UseOf(std::size_t paragraph) { return uses[GetUse(paragraph)]; }
    const CLetterClass& LettersOf(std::size_t use) const { return classes.Get()[use % classes.Get().size()]; }
    /// Letters that mostly stand in long paragraphs make none, nor do those of subtitles, authors and dates, which are
    /// hardly ever bold. White proves nothing where it stands above one line only.
    bool MakesHeadings(std::size_t use) const {
        const CUse& own = uses[use];
        const int32_t least = LettersOf(use).isBold ? own.count : own.count + 1;
        return use < uses.size() / 2 ? 2 * own.titleCount >= least && own.headingLetters * 2 > own.letters
                                     : own.count > 1;
    }
    static bool IsLarge(const CLetterClass& letters, const CLetterClass& usual) {
        return letters.size > 1.12 * usual.size;
    }
    /// Letters of files may be so high that those of two lines overlap.
    static bool IsBelow(const CParagraphFacts& one, const CParagraphFacts& other) {
        return one.lines.front().baseline >= other.lines.back().baseline + 0.5 * one.GetSize();
    }
    void FindColored();
    const CLetterClass& FindUsualOn(const CPageFacts& page) const;
    void FindCandidates(const CPageFacts& page, const CLetterClass& usual, std::vector<char>& isPossible,
                        std::vector<char>& isCandidate);
    void AddAlike(const std::vector<char>& isPossible, std::vector<char>& isCandidate);
    void JoinCases(const std::vector<char>& isCandidate);
    bool LeadsToText(const CPageFacts& page, std::size_t index, const std::vector<char>& isHeading) const;
    void CountUses(const std::vector<char>& isPossible, const std::vector<char>& isCandidate);
    bool SetApartFromTexts(const std::vector<char>& isCandidate);
    void CountUses(const CPageFacts& page, const CLetterClass& usual, const std::vector<char>& isPossible,
                   const std::vector<char>& isCandidate);
    bool ReadsLikeHeading(std::size_t index, const CLetterClass& usual) const;
    bool IsHardlySmaller(std::size_t index, const CLetterClass& usual) const;
    bool LooksLikeHeading(std::size_t index, const CLetterClass& usual) const;
    bool IsInAddress(const CPageFacts& page, std::size_t index) const;
    bool IsInForm(const CPageFacts& page, std::size_t index) const;
    bool IsInRow(const CPageFacts& page, std::size_t index) const;
    bool IsSetApart(const CPageFacts& page, std::size_t index, const CLetterClass& usual) const;
    void DropRows(const CPageFacts& page, std::vector<char>& isCandidate) const;
    void DropLetterhead(std::vector<char>& isHeading);
    void DropLinesWithoutText(std::vector<char>& isHeading);
    bool Outranks(std::size_t one, std::size_t other) const;
    void FindDepths(const std::vector<char>& isHeading);
    void FindLevels(std::vector<char>& isCandidate);
    int32_t FindNearestLevel(double size) const;
    void AlignNumbered();
};

}  // namespace Synthesis
