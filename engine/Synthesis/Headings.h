#pragma once

#include "Synthesis/LetterClasses.h"

namespace Synthesis {

/// Finds headings by their letters, and gives each class that makes headings a level.
class CHeadings {
public:
    /// Only paragraphs that are marked can be headings.
    CHeadings(const CDocumentFacts& documentFacts, CLetterClasses& letterClasses,
              const std::vector<char>& canBeHeading);

    /// From 1 on; 0 for what is no heading.
    int32_t GetLevel(std::size_t paragraph) const { return levels[paragraph]; }

private:
    /// How a class is used by paragraphs that can be headings.
    struct CUse {
        int64_t letters = 0;
        int64_t headingLetters = 0;
        int32_t count = 0;
        /// The place of the first heading.
        std::size_t first = 0;
        /// Above a text, or not right below a larger heading.
        bool isTitle = false;
        /// From 1 on; 0 where nobody knows.
        int32_t depth = 0;

        /// Letters that mostly stand in long paragraphs make none, nor do those of subtitles, authors and dates.
        bool MakesHeadings() const { return isTitle && headingLetters * 2 > letters; }
    };

    const CDocumentFacts& facts;
    CLetterClasses& classes;
    VObj::CArray<int32_t> levels;
    VObj::CArray<CUse> uses;
    /// Of each page; a title page is mostly headings.
    std::vector<char> hasText;

    CUse& UseOf(std::size_t paragraph) { return uses[static_cast<std::size_t>(classes.GetClassOf(paragraph))]; }
    const CLetterClass& FindUsualOn(const CPageFacts& page) const;
    bool LooksLikeHeading(std::size_t index, const CLetterClass& usual) const;
    void DropRows(const CPageFacts& page, std::vector<char>& isCandidate) const;
    void DropLetterhead(std::vector<char>& isHeading);
    void DropLinesWithoutText(std::vector<char>& isHeading);
    bool Outranks(std::size_t one, std::size_t other) const;
    void FindDepths(const std::vector<char>& isHeading);
    void FindLevels(std::vector<char>& isCandidate);
    int32_t FindNearestLevel(double size) const;
};

}  // namespace Synthesis
