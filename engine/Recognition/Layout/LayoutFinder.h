#pragma once

#include "Recognition/Layout/Tables.h"
#include "Recognition/Layout/TextRows.h"
#include "Recognition/Page/Shapes.h"
#include "Recognition/ProcessingSession.h"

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
        bool isCheckmark = false;

        bool IsPicture() const { return !isExcluded && !table && !isCheckmark; }
    };

    CPage& page;
    const DocumentProcessing::CAnalysisParams& params;
    const CStraightPage& straight;
    CFoundPage found;
    VObj::CArray<VObj::CRect> shapes;
    VObj::CArray<CSolid> solids;
    /// Letters on the page that are in none of the blocks.
    VObj::CArray<VObj::CRect> lostLetters;
    std::optional<CTextRows> rows;
    CBlocks blocks;

    bool IsForTextsOnly() const { return params.page.mode != Lorvane::TPageAnalysisMode::Default; }
    bool CanHaveTables() const { return !IsForTextsOnly() && !params.page.suppressTables; }
    bool WantsTextsOnPictures() const { return IsForTextsOnly() || !params.page.suppressTextOnPictures; }
    void FindSolids(const VObj::CRect& part, const Image::IRegion* excluded);
    CPix Cover(const Image::IRegion* part, const CFileText* file) const;
    bool HasSureWord() const;
    void FindTablesOfTexts();
    void FindLostLetters(const VObj::CRect& part);
    void JoinRows();
    VObj::CArray<VObj::CRect> WidenLines(const Ocr::CFoundBlock& block) const;
    void AddFound(std::size_t index);
    void AddSolids(const std::function<bool(const CSolid&)>& isNext);
    void AddPicture(const VObj::CRect& place, bool isOnSolid);
    void AddText(std::size_t index);
    void AddTextOnPicture(std::size_t index);
    void PutHeadsFirst();
    void AddTitles(const VObj::CRect& part);
    void AddTitle(const VObj::CRect& title);
    int32_t CountReadLetters(const VObj::CRect& line) const;
    bool IsTitle(const CShapeRow& row) const;
    TextLayout::CRecognizedText Read(const VObj::CArray<VObj::CRect>& lines) const;
    void PutLeftPageFirst();
    const CFileText* GetTellingFile(const VObj::CRect& part) const;
    void DivideByFile(const CFileText& file, const VObj::CRect& part);
    void AddFileLines(const VObj::CRect& part);
    void AddTable(const CTableGrid& grid);
    void AddSeparator(const Ocr::CFoundBlock& line);
    void SetGrid(DocumentProcessing::ITableBlock& table, const CTableGrid& grid) const;
    void MergeSpans(DocumentProcessing::ITableBlock& table, const CTableGrid& grid) const;
    void Describe(DocumentProcessing::ITextBlock& text) const;
    double MeasureReading(const VObj::CRect& place, int32_t quarters) const;
    int32_t FindQuarters(const VObj::CRect& place) const;
    int32_t FindQuarters(const Ocr::CFoundBlock& block) const;
    bool CanRunDownwards() const;
    int32_t FindCellQuarters(const VObj::CRect& cell) const;
    template <class Block>
    VObj::CPtr<Block> Add(const char16_t* className, const VObj::CArray<VObj::CRect>& rects);
};

}  // namespace Recognition
