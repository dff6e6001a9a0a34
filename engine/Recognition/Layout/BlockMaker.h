#pragma once

#include "Recognition/Layout/PlaceReader.h"
#include "Recognition/Layout/Tables/Tables.h"

#include <DocumentProcessing/IProcessingSession.h>

namespace Recognition {

/// Makes blocks of places on the straight page. Those of the blocks are on the picture.
class CBlockMaker {
public:
    using CBlock = VObj::CPtr<DocumentProcessing::IBlock>;

    CBlockMaker(CPage& page, const DocumentProcessing::CAnalysisParams& parameters, CReport& report)
        : params(parameters),
          straight(page.GetStraight(parameters.recognizer)),
          reader(page, parameters.recognizer, report) {}

    const CPlaceReader& GetReader() const { return reader; }

    /// One that stands as its page does.
    VObj::CPtr<DocumentProcessing::ITextBlock> MakeText(const VObj::CArray<VObj::CRect>& rects) const;
    CBlock MakePicture(const VObj::CRect& place) const;
    CBlock MakeCheckmark(const VObj::CRect& place) const;
    CBlock MakeSeparator(const VObj::CRect& place) const;
    CBlock MakeTable(const CTableGrid& grid) const;
    /// Gives a table new cells.
    void SetGrid(DocumentProcessing::ITableBlock& table, const CTableGrid& grid) const;

private:
    const DocumentProcessing::CAnalysisParams& params;
    const CStraightPage& straight;
    const CPlaceReader reader;

    template <class Block>
    VObj::CPtr<Block> Make(const char16_t* className, const VObj::CArray<VObj::CRect>& rects) const;
    void Describe(DocumentProcessing::ITextBlock& text) const;
    void MergeSpans(DocumentProcessing::ITableBlock& table, const CTableGrid& grid) const;
    void KeepLinesOfFields(DocumentProcessing::ITableBlock& table, const CTableGrid& grid) const;
    void HideLinesOutside(DocumentProcessing::ITableBlock& table, const VObj::CInterval& drawn) const;
    void MarkUnseenLines(DocumentProcessing::ITableBlock& table, bool isToSign) const;
    void MarkOpenSides(DocumentProcessing::ITableBlock& table) const;
    void MarkGaps(DocumentProcessing::ITableBlock& table) const;
    bool IsEven(const VObj::CRect& place) const;
    int32_t CountRowsWithRule(const DocumentProcessing::ITableBlock& table, int32_t line) const;
    VObj::CArray<bool> FindRowsWithRule(const DocumentProcessing::ITableBlock& table, int32_t line) const;
    bool HasColumnRule(const DocumentProcessing::ITableBlock& table, int32_t line, int32_t top, int32_t bottom,
                       int32_t farthest = INT32_MAX / 2) const;
    bool HasRule(const VObj::CRect& place, bool isLevel) const;
    int32_t FindCellQuarters(const VObj::CRect& cell) const;
};

}  // namespace Recognition
