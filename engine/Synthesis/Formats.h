#pragma once

#include "Synthesis/DocumentFacts.h"

#include <map>

namespace Synthesis {

/// Finds out how the paragraphs of a page are set, against the longer ones of their column.
class CPageFormats {
public:
    CPageFormats(const CDocumentFacts& documentFacts, const CPageFacts& formattedPage);

    /// Without its place in a list; items are never centred. Lengths are rounded to half points.
    TextLayout::CParagraphFormat Find(std::size_t paragraph, bool isItem) const;

private:
    /// The edges that a paragraph is set between.
    struct CColumn {
        double left = 0;
        double right = 0;
    };

    /// Where the texts in a column of a table begin, where they end, or their middle.
    struct CSharedEdge {
        TextLayout::EAlignment edge;
        double place;
    };
    /// Where it begins and how wide it is, in points.
    using CTableColumn = std::pair<long, long>;

    const CDocumentFacts& facts;
    const CPageFacts& page;
    /// What most texts of each column have in common, if that is one thing.
    std::map<CTableColumn, VObj::COptional<CSharedEdge>> sharedEdges;
    /// Whether most lines of its paragraphs end at one edge, and whether those in the cells of its tables do.
    bool isStretched = false;
    bool areCellsStretched = false;

    int32_t TellStretched(const CParagraphFacts& paragraph) const;
    CColumn FindColumn(const CParagraphFacts& paragraph) const;
    CColumn FindOwnColumn(const CParagraphFacts& paragraph) const;
    CColumn FindMargins(const CParagraphFacts& paragraph, const CColumn& known) const;
    double FindSpaceBefore(std::size_t index, double lineSpacing) const;
    VObj::COptional<CSharedEdge> FindSharedEdge(const VObj::CArray<std::size_t>& texts) const;
    TextLayout::EAlignment FindAlignment(const CParagraphFacts& paragraph, const CColumn& column) const;
    VObj::COptional<TextLayout::EAlignment> FindEdgeOfOthers(std::size_t index) const;
    void FindIndents(const CParagraphFacts& paragraph, const CColumn& column,
                     TextLayout::CParagraphFormat& format) const;
};

}  // namespace Synthesis
