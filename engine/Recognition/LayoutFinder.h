#pragma once

#include "Recognition/ProcessingSession.h"
#include "Recognition/Tables.h"

namespace Recognition {

/// Finds the blocks of a page, or of a part of it.
class CLayoutFinder {
public:
    using CBlocks = VObj::CArray<VObj::CPtr<DocumentProcessing::IBlock>>;

    CLayoutFinder(CPage& analyzedPage, const DocumentProcessing::CAnalysisParams& parameters);

    /// Both regions are those of the picture and may be null. No blocks when the callback said stop.
    CBlocks Find(const Image::IRegion* part, const Image::IRegion* excluded, CReport& report);
    /// What the texts among them were found with.
    CFoundPage TakeFoundPage() { return std::move(found); }

    /// Gives a table new cells, as the page shows them.
    void FindCells(DocumentProcessing::ITableBlock& table) const;

private:
    /// What is found before the texts and covered while these are looked for.
    struct CSolid {
        VObj::CRect place;
        bool isExcluded = false;
        VObj::COptional<CTableGrid> table;
        /// Whether its place in the reading order was found.
        bool isDone = false;
    };

    CPage& page;
    const DocumentProcessing::CAnalysisParams& params;
    const CStraightPage& straight;
    CFoundPage found;
    VObj::CArray<CSolid> solids;
    CBlocks blocks;

    void FindSolids(const VObj::CRect& part, const Image::IRegion* excluded);
    CPix Cover(const Image::IRegion* part) const;
    void AddFound(std::size_t index);
    void AddSolids(const std::function<bool(const CSolid&)>& isNext);
    void AddText(std::size_t index);
    void AddFileLines(const VObj::CRect& part);
    void AddTable(const CTableGrid& grid);
    void AddSeparator(const Ocr::CFoundBlock& line);
    void SetGrid(DocumentProcessing::ITableBlock& table, const CTableGrid& grid) const;
    void MergeSpans(DocumentProcessing::ITableBlock& table, const CTableGrid& grid) const;
    void Describe(DocumentProcessing::ITextBlock& text) const;
    template <class Block>
    VObj::CPtr<Block> Add(const char16_t* className, const VObj::CArray<VObj::CRect>& rects);
};

}  // namespace Recognition
