#pragma once

#include "Recognition/Layout/BlockMaker.h"
#include "Recognition/Layout/Order/BlockDivision.h"
#include "Recognition/Report.h"

#include <functional>

namespace Recognition {

struct CKnownPlaces;

/// Finds the blocks of a page, or of a part of it.
class CLayoutFinder {
public:
    using CBlocks = VObj::CArray<VObj::CPtr<DocumentProcessing::IBlock>>;

    CLayoutFinder(CPage& analyzedPage, const DocumentProcessing::CAnalysisParams& parameters, CReport& callReport);

    /// Both regions are those of the picture and may be null. No blocks when the callback said stop.
    CBlocks Find(const Image::IRegion* part, const Image::IRegion* excluded);

private:
    /// What is found before the texts.
    struct CSolid {
        enum class EKind { Excluded, Table, Picture, Scribble, Checkmark, LetterBoxes, EmptyLetterBoxes };

        VObj::CRect place;
        EKind kind = EKind::Picture;
        /// Only for a table.
        CTableGrid table = {};
    };

    /// What stands among the texts, with its blocks; none for what isn't wanted.
    struct CThings {
        VObj::CArray<CPageItem> items;
        CBlocks blocks;
        /// Texts that come right before these blocks, as the names of fields; null for none.
        CBlocks names;

        void Add(const CPageItem& item, CBlockMaker::CBlock block, CBlockMaker::CBlock name = nullptr) {
            items.push_back(item);
            blocks.push_back(std::move(block));
            names.push_back(std::move(name));
        }
        /// The lines of a frame lie on its edge.
        bool Hold(const VObj::CRect& place) const {
            constexpr int32_t edge = 4;
            return std::ranges::any_of(
                items, [&](const CPageItem& item) { return CoversMost(Widened(item.rect, edge, edge), place); });
        }
    };

    CPage& page;
    const DocumentProcessing::CAnalysisParams& params;
    CReport& report;
    const CStraightPage& straight;
    const CBlockMaker maker;
    const CPlaceReader& reader;
    VObj::CArray<VObj::CRect> shapes;
    /// Boxes to tick, and those with a letter.
    VObj::CArray<VObj::CRect> smallFrames;
    VObj::CArray<CSolid> solids;
    /// Of a scan.
    VObj::CArray<VObj::CRect> scribbles;
    /// What has scribbles among its parts.
    VObj::CArray<VObj::CRect> penDrawings;
    /// Whole drawings in coloured ink of which a part looked like a scribble.
    VObj::CArray<VObj::CRect> drawnInk;
    /// Of a scan: those without any text. What looks like letters in them is none.
    VObj::CArray<VObj::CRect> photos;
    /// Of a scan: all that seems to be a picture, also in tables.
    VObj::CArray<VObj::CRect> drawings;
    /// Of a scan: coloured places, and then those of them that have a text of their own.
    VObj::CArray<VObj::CRect> grounds;
    /// Of a scan: boxes side by side. Their texts have nothing to do with each other.
    VObj::CArray<VObj::CRect> boxes;
    /// Of a scan: coloured places without a text.
    VObj::CArray<VObj::CRect> bareGrounds;
    /// Of a scan: lines and bars along most of the page. Nothing is written on them.
    VObj::CArray<VObj::CRect> sides;
    /// Of a scan: the bars before headings, which are pictures in their lines.
    VObj::CArray<VObj::CRect> barsInLines;
    /// Of a scan: letters of texts that touch the frame of a picture, and are one shape with it.
    VObj::CArray<VObj::CRect> lettersAtFrames;
    /// Those that the page's file tells. Then there are no others.
    VObj::COptional<VObj::CArray<VObj::CRect>> filePictures;
    CBlocks blocks;

    bool IsForTextsOnly() const { return params.page.mode != Lorvane::TPageAnalysisMode::Default; }
    bool CanHaveTables() const { return !IsForTextsOnly() && !params.page.suppressTables; }
    void FindSolids(const VObj::CRect& part, const Image::IRegion* excluded);
    VObj::CArray<VObj::CRect> FindPicturedFormulas(const VObj::CRect& part) const;
    VObj::CArray<VObj::CRect> GetShapesIn(const VObj::CRect& place) const;
    bool HasRowsOfNumbers(const VObj::CRect& mark) const;
    VObj::CArray<VObj::CRect> GetMarks() const;
    VObj::CArray<VObj::CRect> FindIllegibleMarks() const;
    int32_t FindStampBelow(const VObj::CRect& table) const;
    CLinedTables FindDrawnTables() const;
    bool IsInPhoto(const VObj::CRect& shape) const;
    VObj::CArray<VObj::CRect> FindWordsBesidePhotos(const VObj::CRect& place) const;
    bool FramesPhotos(const CTableGrid& table) const;
    VObj::CArray<VObj::CRect> FindSeenPictures(CKnownPlaces known, CLinedTables& lined);
    void AddSigns(const VObj::CArray<VObj::CRect>& titles, VObj::CArray<VObj::CRect>& pictures) const;
    void TakeDrawnInk();
    bool AreEndsOfName(const VObj::CRect& one, const VObj::CRect& other) const;
    void JoinEndsOfNames(VObj::CArray<VObj::CRect>& pictures) const;
    void AddInkOfLogos(VObj::CArray<VObj::CRect>& pictures) const;
    bool IsBadge(const VObj::CRect& zone) const;
    bool IsText(const VObj::CRect& picture, const CKnownPlaces& known) const;
    VObj::CArray<CSolid> FindTablesAndPictures();
    VObj::CRect FindNameBefore(const VObj::CRect& field) const;
    void AddField(const VObj::CRect& field, CBlockMaker::CBlock block, CThings& things) const;
    CThings MakeThings(const VObj::CRect& part) const;
    bool IsStroke(const VObj::CRect& line) const;
    bool IsEdgeOfBar(const VObj::CRect& line) const;
    void FindRules(CThings& things, const VObj::CRect& part) const;
    void MakePictures(const std::function<bool(const VObj::CRect&)>& isPicture);
    void KeepIllegibleHeads();
    void PutPicturesIntoCells(const VObj::CArray<VObj::CRect>& pictures, VObj::CArray<VObj::CRect> words);
    void PutSeenPicturesIntoCells(const VObj::CRect& searched);
    void AddFramesOfFields();
    void PutLeftPageFirst();
    CBlockMaker::CBlock MakeBlock(const CDividedBlock& block) const;
    void AddDivided(VObj::CArray<CDividedBlock> divided, const CThings& things);
    void AddTurnedText(const VObj::CRect& place, int32_t quarters);
    VObj::CArray<VObj::CRect> FindTablesWith(const VObj::CArray<VObj::CRect>& lines,
                                             const VObj::CArray<CDividedBlock>& divided) const;
    VObj::CArray<VObj::CRect> FindFaintRules(const VObj::CArray<CDividedBlock>& divided) const;
    void AddFaintRules(const VObj::CArray<VObj::CRect>& lines);
    void AddLine(const VObj::CRect& line, bool isLegible = true);
    void Insert(const VObj::CRect& line, CBlockMaker::CBlock block);

    // Digital pages (FileBlocks.cpp).
    const CFileText* GetTellingFile(const VObj::CRect& part) const;
    VObj::CArray<CTableGrid> FindFileTables(const CFileText& file) const;
    void DivideByFile(const CFileText& file, const VObj::CRect& part);
    void AddTurnedTexts(const CFileText& file, const VObj::CRect& part);
    void AddUnwrittenTexts(const CFileText& file, const CThings& things, const VObj::CRect& part);

    // Scans (SeenBlocks.cpp).
    void DivideSeen(const VObj::CRect& searched, const Image::IRegion* part);
    VObj::CArray<VObj::CRect> FindBareGrounds() const;
    VObj::CArray<VObj::CRect> FindLetters(const CThings& things, const Image::IRegion* part) const;
    bool IsOneColumn(const CPieces& words) const;
    bool IsScrapAtEdge(const VObj::CRect& line) const;
    void AddBars(const CThings& things, CPieces& words) const;
    CPieces GetLogos(const CThings& things, double size) const;
    CPieces FindWords(const VObj::CArray<VObj::CRect>& letters, const CThings& things) const;
    VObj::CArray<CDividedBlock> DivideWords(const CThings& things, const CPieces& words, bool mayBePhoto) const;
    VObj::CArray<CDividedBlock> Divide(const CThings& things, const CPieces& words) const;
    void RemoveIllegible(VObj::CArray<CDividedBlock>& texts) const;
    void RemoveScraps(VObj::CArray<CDividedBlock>& texts) const;
    bool IsPhoto(const VObj::CArray<CDividedBlock>& legible) const;
    VObj::CArray<VObj::CRect> TakeTextsOfTabs(VObj::CArray<VObj::CRect>& letters) const;
    void AddSeenTurnedTexts(const VObj::CArray<VObj::CRect>& lines);
    void AddScribbles();
    void AddTextsOnPictures();

    // Scripts whose lines only the recogniser tells (RecognizerLines.cpp).
    CPix Cover(const CThings& things, const Image::IRegion* part) const;
    CPieces FindRecognizerLines(CThings& things, const VObj::CRect& searched, const Image::IRegion* part) const;
};

}  // namespace Recognition
