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
    /// How a class is used.
    struct CUse {
        int64_t headingLetters = 0;
        /// On a page that is mostly text, as a title page isn't.
        bool standsAboveText = false;
    };

    const CDocumentFacts& facts;
    CLetterClasses& classes;
    VObj::CArray<int32_t> levels;

    const CLetterClass& FindUsualOn(const CPageFacts& page) const;
    bool LooksLikeHeading(std::size_t index, const CLetterClass& usual) const;
    void FindLevels(const VObj::CArray<CUse>& uses);
    int32_t FindNearestLevel(double size) const;
};

}  // namespace Synthesis
