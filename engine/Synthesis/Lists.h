#pragma once

#include "Synthesis/DocumentFacts.h"

namespace Synthesis {

/// Whether a paragraph has a number or a letter, and the paragraph below it the next one.
bool IsBeforeItem(const CDocumentFacts& facts, std::size_t index);

/// Gives paragraphs their places in lists, from one to the next.
class CListLevels {
public:
    /// From 0 on for an item, -1 for the first paragraph behind a list, and nothing for all others. What stands under
    /// an item's text belongs to the item. `canBeItem` has one for each paragraph.
    VObj::COptional<int32_t> Next(const CDocumentFacts& facts, std::size_t index, const std::vector<char>& canBeItem);

private:
    /// Where the markers of the open lists stand.
    VObj::CArray<double> lefts;
    /// Of the paragraph before, to tell where another column begins.
    int32_t page = -1;
    double top = 0;

    void FollowColumn(const CParagraphFacts& paragraph);
};

}  // namespace Synthesis
