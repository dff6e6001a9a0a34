#pragma once

#include "OcrExport/Files/DrawnBackdrop.h"
#include "OcrExport/FormatWriter.h"
#include "OcrExport/Page/Columns.h"
#include "OcrExport/Page/DrawnLines.h"
#include "OcrExport/Page/Flow.h"
#include "OcrExport/Page/Languages.h"
#include "OcrExport/Page/Lists.h"
#include "OcrExport/Page/Measures.h"
#include "OcrExport/Page/RunningTitles.h"
#include "OcrExport/Page/TableLines.h"
#include "OcrExport/Page/Tables.h"
#include "OcrExport/Page/Tabs.h"
#include "OcrExport/Page/TextFitter.h"

#include <Export/WordParams.h>
#include <TextLayout/Letters.h>

#include <algorithm>
#include <limits>
#include <map>
#include <numeric>

namespace OcrExport {

// What word-processing formats are told of each thing. All lengths are twentieths of a point.

/// The lines around a page or a paragraph.
struct CFrame {
    CStroke stroke;
    /// To the text inside, which no program keeps further away than `MostDistance`.
    VObj::CRect distances;
    static constexpr int32_t MostDistance = 620;
    /// Whether there is but the one at the left.
    bool isBar = false;

    /// In the order of `CellSides`.
    std::array<int32_t, CellSides.size()> GetDistances() const {
        return {distances.top, distances.left, distances.bottom, distances.right};
    }
};

/// A part of the document with its own paper, margins or columns.
struct CSectionLooks {
    struct CColumn {
        int32_t width = 0;
        /// Up to the next one.
        int32_t gap = 0;
    };
    VObj::CSize paper;
    /// How wide they are.
    VObj::CRect margins;
    /// None, or at least two.
    VObj::CArray<CColumn> columns;
    bool beginsPage = true;
    CRunningTitles header = {};
    CRunningTitles footer = {};
    VObj::COptional<CFrame> frame = std::nullopt;
    /// What pages of one section can have in different ways.
    struct CPageLooks {
        int32_t top = 0;
        CRunningTitles header = {};
        CRunningTitles footer = {};
    };
    /// Those of the pages behind the first one, if there are any.
    VObj::COptional<CPageLooks> overleaf = std::nullopt;
    /// Whether the third page has the first one's titles again, and so on, as the left and right pages of books have.
    bool alternates = false;
    /// The number that programs give the first page.
    int32_t firstNumber = 1;
    /// Whether more pages may become known while it is open.
    bool canGrow = false;

    CPageLooks GetFirstPage() const { return {margins.top, header, footer}; }
    CPageLooks GetOtherPages() const { return overleaf.value_or(GetFirstPage()); }
    /// Those behind the first one that have even numbers, or odd ones.
    CPageLooks GetPages(bool areEven) const {
        return alternates && areEven == (firstNumber % 2 == 0) ? GetFirstPage() : GetOtherPages();
    }
    /// For a section that begins with the pages behind the first one.
    CSectionLooks GetOverleaf() const {
        CSectionLooks looks = *this;
        const CPageLooks others = GetOtherPages();
        looks.margins.top = others.top;
        looks.header = others.header;
        looks.footer = others.footer;
        looks.overleaf = std::nullopt;
        looks.alternates = false;
        return looks;
    }
};

/// Where on its page something stands; nothing in the flow of the text.
using CPlace = VObj::COptional<VObj::CRect>;

struct CParagraphLooks {
    /// Paragraphs that follow each other with the same one stand below each other there.
    CPlace place;
    /// `Left` is where lines begin: at the right in a text that is read from there. So are the indents.
    TextLayout::EAlignment alignment = TextLayout::EAlignment::Left;
    bool isJustified = false;
    int32_t indent = 0;
    int32_t firstLineIndent = 0;
    /// Of all lines, where they end.
    int32_t endIndent = 0;
    int32_t spaceBefore = 0;
    int32_t spaceAfter = 0;
    /// From line to line; 0 leaves it to the fonts.
    int32_t lineDistance = 0;
    /// The same in hundredths of what the font has, for people who will change the letters' size; 0 for exactly the
    /// distance.
    int32_t lineShare = 0;
    /// Of a heading, from 1; 0 for none.
    int32_t headingLevel = 0;
    /// A heading that ends a column isn't kept with what follows: programs would move it to the next column.
    bool endsColumn = false;
    /// Only makes room above what follows, and is kept with it.
    bool isRoom = false;
    /// Null for none.
    VObj::CGuid style;
    /// That of all its letters, which is one of the whole paragraph.
    Kavari::CBlockColor ground = Kavari::NoColor;
    /// Its marker is no part of the paragraph.
    VObj::COptional<CListItem> item;
    /// From where the paragraph's lines could begin without an indent.
    VObj::CArray<CTabStop> tabs;
    /// Paragraphs that follow each other with the same one stand in one box.
    VObj::COptional<CFrame> frame = std::nullopt;
    /// How many lines stand beside the first run, which is a large initial then; 0 for none.
    int32_t initialLines = 0;
};

/// Where a table, a picture or a separator stands. In the flow of the text it keeps distances from its edges.
struct CPosition {
    CPlace place;
    int32_t left = 0;
    int32_t right = 0;
    /// Whether text runs beside its place, where there is more room; only for pictures.
    bool isInText = false;
    /// How far below the text before it such a picture begins, so that it moves with the text beside it.
    int32_t fromText = 0;
    /// Whether text runs across its place, where it would else have none; only for pictures.
    bool isBehindText = false;
    /// Whether it covers what lies there; only for pictures.
    bool isOverText = false;
};

struct CTableLooks : CPosition {
    VObj::CArray<int32_t> widths = {};
    VObj::CArray<int32_t> heights = {};
    /// Between the edges of cells and their texts, at the left and the right.
    int32_t padding = 0;
    CTextEdges textEdges = {};
    /// Those that each page repeats on which the table goes on.
    int32_t headRowCount = 0;
    bool hasLines = true;
    CTableLines lines = {};

    /// Of as many columns from that one on.
    int32_t GetWidth(int32_t column, int32_t count) const {
        const auto first = widths.begin() + column;
        return std::accumulate(first, first + count, 0);
    }

    /// The line at one side of a cell. Where none is drawn at the left of a ground, one of its colour covers the gap
    /// that programs show there.
    VObj::COptional<CStroke> FindLine(const CTableCell& cell, std::size_t side) const {
        constexpr int32_t thinnest = 5;
        return hasLines || cell.borders[side] ? VObj::COptional(lines.Get(cell, side))
               : side == LeftSide && cell.grid.left > 0 && cell.ground != Kavari::NoColor
                   ? VObj::COptional(CStroke{thinnest, cell.ground})
                   : std::nullopt;
    }
};

/// How programs are to number the notes, which they do themselves.
struct CNoteNumbering {
    /// The document's first one.
    int32_t first = 1;
    /// Each page begins anew.
    bool isByPage = false;
};

/// `FullPage` is none: the next page begins by itself, and a paragraph may run on there.
enum class EBreak { Column, Page, FullPage };

/// The room that a column has for the lines of a paragraph.
struct CLineRoom;

/// Turns pages into what word processors know: sections in which paragraphs, tables and pictures follow each other or
/// stand at places. DOCX, ODT and RTF only say how each of these is written.
class CWordWriter : public IFormatWriter, private IFlowReceiver {
public:
    using Params = Export::CWordParams;
    /// Word processors know no larger pages: 22 inches.
    static constexpr int32_t MostPaper = 31680;
    static CReadingRules GetReadingRules(const Params& params);
    static bool HasPlaces(const Params& params) {
        return params.layout == Kavari::TRtfExportPageFormat::PageLayout ||
               params.layout == Kavari::TRtfExportPageFormat::Columns;
    }

    void AddPage(const CPage& page) final;
    void Finish() final;

protected:
    CWordWriter(const Params& wordParams, const CWriterTools& writerTools);

    const Params& GetParams() const noexcept { return params; }
    const CWriterTools& GetTools() const noexcept { return tools; }
    /// That of a named style of the document, from 1: it is one of the file's from now on.
    int32_t GetStyleNumber(const VObj::CGuid& id);
    /// In the order of their numbers.
    const VObj::CArray<VObj::CGuid>& GetNamedStyles() const noexcept { return namedStyles; }
    /// What users call it.
    VObj::CUnicodeString GetStyleName(const VObj::CGuid& id);
    /// Without a font and a size where those are left to the program.
    TextLayout::CCharParams GetLooks(const CRun& run) const;
    /// That of most of the text so far.
    VObj::COptional<CLocale> FindLocale() const { return languages.FindLocale(); }
    /// The first item of each list, which says how it is numbered.
    const VObj::CArray<CListItem>& GetLists() const noexcept { return lists.GetLists(); }
    /// As far as the pages are known.
    const CNoteNumbering& GetNoteNumbering() const noexcept { return noteNumbering; }
    /// Whether programs count up to its number. They have to be given signs, and numbers behind a note that is missing.
    bool IsNumbered(const CNote& note) const {
        return TextLayout::IsDigit(note.mark[0]) &&
               std::ranges::none_of(notesOutOfOrder, [&](const auto& each) { return each.get() == &note; });
    }
    /// Notes have nothing but their style.
    CParagraphLooks GetNoteLooks(const CParagraph& paragraph) const;
    bool Has(Kavari::TRtfExportOptions attribute) const { return params.attributes.Has(attribute); }
    bool IsPlain() const noexcept { return params.layout == Kavari::TRtfExportPageFormat::PlainText; }

    /// The open one, as far as its pages are known: while the next one begins, that is the last one, whole.
    const VObj::COptional<CSectionLooks>& GetSection() const noexcept { return section; }

    // How it is written. There is always an open section.

    virtual void BeginSection(const CSectionLooks& looks) = 0;
    /// What comes next begins the next column or page.
    virtual void AddBreak(EBreak kind) = 0;
    virtual void AddParagraph(const CParagraph& paragraph, const CParagraphLooks& looks) = 0;
    virtual void AddTable(const CPage& page, const CBlock& table, const CTableLooks& looks) = 0;
    /// What `AddTable` writes behind a table takes this height.
    virtual int32_t GetRoomBehindTable() const { return 0; }
    virtual void AddPicture(const CPackedPicture& picture, VObj::CSize size, const CPosition& position) = 0;
    /// Behind running titles: places are those on the paper, in twentieths of a point.
    virtual void AddStripes(const VObj::CArray<CPageGround>& stripes);
    /// Without a place it is never an upright one.
    virtual void AddSeparator(VObj::CSize size, const CPosition& position, const CStroke& stroke) = 0;
    /// Behind what follows, and moves with that: its place begins at the left of the paper, but as high as that.
    /// Without a line it has a ground.
    virtual void AddBox(const VObj::CRect& place, const VObj::COptional<CStroke>& line, Kavari::CBlockColor ground) = 0;
    virtual void FinishFile() = 0;

    void AddTitleLines(const CSectionLooks& sectionLooks, const CRunningTitles& titles);
    /// For `AddTable`: writes what a cell of this width holds, at least an empty line.
    void AddPictureInside(const CPage& page, const CTableLooks& looks, const CBlock& content, int32_t width);
    void AddCellContent(const CPage& page, const CTableLooks& looks, const CTableCell& cell, int32_t width);

private:
    const Params params;
    const CWriterTools tools;
    CFlow flow;
    CPageTurn pageTurn;
    CListReader lists;
    /// Where the text of the first item of each list begins.
    std::map<int32_t, int32_t> itemIndents;
    /// Where stretched lines end, before the end of their column.
    VObj::CArray<int32_t> textEnds;
    /// Where the last paragraph begins in its column, as it is seen and written: texts below each other begin together,
    /// however straight their scan is.
    struct {
        int32_t column = -1;
        int32_t seen = 0;
        int32_t indent = 0;
    } lastStart;
    /// How the last paragraph with several lines was written, and where it begins in its column.
    struct CLineLooks {
        int32_t start = 0;
        int32_t size = 0;
        int32_t lineDistance = 0;
        int32_t indent = 0;
        int32_t firstLineIndent = 0;
        int32_t endIndent = 0;
    };
    VObj::COptional<CLineLooks> lastLines;
    CLanguageFinder languages;
    CNoteNumbering noteNumbering;
    int32_t lastNote = 0;
    VObj::CArray<std::shared_ptr<const CNote>> notesOutOfOrder;
    CTextFitter fitter;
    VObj::CArray<VObj::CGuid> namedStyles;
    VObj::COptional<CSectionLooks> section;
    /// Begins with what comes next: titles that have come up, which pages from there on will have.
    VObj::COptional<CSectionLooks> nextSection;
    // Of the last pages, where each page is a section: the number that programs give them, and what the next one may
    // have, too.
    int32_t countedPage = 0;
    CLastTitles lastHeaders;
    CLastTitles lastFooters;
    int32_t lastLeft = 0;
    int32_t lastRight = 0;
    int32_t lastWidth = 0;  // of the paper
    /// Of the open section, where the next page may belong to it.
    struct CPageEnd {
        int32_t page = 0;
        /// Of the section so far.
        int32_t pageCount = 0;
        /// Of its text, with its notes right below that.
        int32_t bottom = 0;
        /// That of the fullest of its pages.
        int32_t lowest = 0;
        /// Where they have to end, or a page that runs on would have room for what the next one begins with.
        int32_t most = std::numeric_limits<int32_t>::max();
        /// Whether notes that nothing in the text refers to keep their place at the last one's end.
        bool hasNotes = false;
        /// Whether any page has notes. In other fonts these are longer or shorter, and all pages behind would move.
        bool hadNotes = false;
        /// Whether any of them begins by itself.
        bool runsOn = false;
    };
    VObj::COptional<CPageEnd> pageEnd;
    /// Whether titles may alternate, as the first section with any has told: programs want two of them in all others
    /// then.
    VObj::COptional<bool> canAlternate;
    /// The last thing on its page, which the next page may go on with.
    const CBlock* lastTable = nullptr;
    struct CWaitingTable {
        COpenTable table;
        CTableLooks looks;
        double scale = 1;
    };
    VObj::COptional<CWaitingTable> waitingTable;
    /// Above the last paragraph that was no heading, and above the last heading.
    int32_t gapAboveText = 0;
    int32_t gapAboveHeading = 0;
    /// Of the column that text flows in.
    int32_t textWidth = 0;
    /// While the text in it is written: its frame, and how far inside the column its lines begin and end.
    struct CBox {
        CFrame frame;
        int32_t indent = 0;
        int32_t endIndent = 0;
        Kavari::CBlockColor ground = Kavari::NoColor;
        bool isCentred = false;
    };
    VObj::COptional<CBox> box;
    /// While a text is written that others run around: that of its frame.
    CPlace floatingPlace;
    /// Whether the next one is to differ a little, as every other does.
    bool isOtherBox = false;

    void TakeParagraph(const CParagraph& paragraph, const CFlowPlace& place) override;
    void TakeOther(const CPage& page, const CBlock& block) override;

    /// How doubtful letters are marked.
    static Kavari::CBlockColor GetGroundOfDoubts(const Params& params);

    void TakeNotes(CPage& page);
    void TakeNumber(const CNote& note, bool isFirstOfPage);
    void AddFlowingPage(const CPage& page);
    void AddColumns(const CPage& page);
    VObj::CRect PrepareForColumns(CPage& page) const;
    CSectionLooks MakePageLooks(const CPage& wholePage, const VObj::CRect& frame, const CBand& first);
    static int32_t GetRoomBelowNotes(const CSectionLooks& looks, int32_t bottom, int32_t wanted);
    static int32_t GetMarginBelow(const CPage& page, const CSectionLooks& looks, const VObj::CRect& notes);
    void KeepEdges(CPage& page, CPage& wholePage, VObj::CArray<CBand>& bands);
    bool BelongsToSection(const CPage& page, const CBand& first, const CSectionLooks& looks) const;
    bool HasTitlesOfNext(const CSectionLooks& looks) const;
    bool HasTitlesOfFirst(const CSectionLooks& looks) const;
    bool CanRunOn(const CPage& page, const VObj::CArray<CBand>& bands, CSectionLooks& looks) const;
    void KeepPagesApart();
    void KeepNotesApart();
    int32_t GoOnWithSection(const CPage& page, const VObj::CRect& notes, bool isAlone, VObj::CArray<CBand>& bands,
                            CSectionLooks& looks);
    int32_t TurnPage(const CPage& page, CBand& first, const CSectionLooks& looks);
    VObj::COptional<int32_t> GoOnWithTable(const CPage& page, CBand::CColumn& column);
    void FinishTable();
    static const CBlock* FindLastTable(const CBand& last);
    CSectionLooks GetLastPageLooks() const;
    int32_t& GetGap(const CParagraph& paragraph);
    void KeepGap(const CPage& page, const CParagraph& paragraph, int32_t above);
    void EndPage(const CPage& page, int32_t bottom, const VObj::CRect& notes, int32_t top);
    void AddPlaces(const CPage& writtenPage);
    int32_t AddBands(const CPage& writtenPage, const CPage& page, std::span<const CBlock> beside,
                     std::span<const CBand> bands, CSectionLooks& looks, int32_t bottom);
    void AddFloating(const CPage& writtenPage, const CPage& page, const CBlock& block, int32_t bottom);
    int32_t AddBand(const CPage& page, const CBand& band, int32_t& bottom);
    void AddColumnBlock(const CPage& page, const CBlock& block, const CBand::CColumn& column, int32_t& bottom);
    const CLineLooks* FindLinesOverleaf(const CLineRoom& room, const CParagraph& paragraph) const;
    int32_t FitLines(const CParagraph& paragraph, CMeasures& measures, bool isAlone);
    void FitIndents(const CLineRoom& room, const CParagraph& paragraph, const VObj::CRect& rect,
                    CParagraphLooks& looks);
    int32_t FindSharedEnd(int32_t end);
    void FillColumn(const CLineRoom& column, CParagraph& paragraph, int32_t width, int32_t firstLineIndent,
                    const VObj::COptional<std::pair<int32_t, int32_t>>& widths, CParagraphLooks& looks);
    int32_t KeepLineWhole(int32_t width, CParagraph& paragraph, int32_t firstLineIndent, int32_t markerLength);
    void KeepLineBreaks(const CLineRoom& column, CParagraph& paragraph, int32_t further, CParagraphLooks& looks);
    void KeepWordsWhole(const CLineRoom& column, CParagraph& paragraph, CParagraphLooks& looks);
    void AddColumnParagraph(const CPage& page, CParagraph paragraph, const CBand::CColumn& column, int32_t& bottom);
    void AddColumnItem(const CLineRoom& room, CParagraph paragraph, CParagraphLooks looks);
    static CBox MakeBox(const CPage& page, const CBlock& block, const CBand::CColumn& column);
    void AddBoxedText(const CPage& page, const CBlock& block, const CBand::CColumn& column, int32_t& bottom);
    int32_t GetRoomAbove(int32_t top, int32_t bottom) const;
    void AddGap(int32_t top, int32_t& bottom, bool isKept = false);
    void AddRoomyTable(const CPage& page, const CBlock& block, CTableLooks looks, double scale);
    void AddNonText(const CPage& page, const CBlock& block, int32_t width, CPosition position);
    CMeasures MeasureInFont(const CPage& page, const CParagraph& paragraph);
    int32_t FindEnd(const CPage& page, const CBlock& text);
    int32_t FitTexts(const CPage& page, const CTableLines& lines, bool hasLines, int32_t height,
                     std::span<CTableCell* const> cells);
    void FitRows(const CPage& page, const CTableLines& lines, CBlock& table);
    int32_t FindGrowth(const CPage& page, const CBlock& block);
    void AddPlacedText(const CPage& page, const CBlock& block);
    void AddSidewaysTexts(const CPage& page);
    void AddGround(const VObj::CRect& place, Kavari::CBlockColor color);
    void AddGrounds(const CPage& page);
    void EnterSection(CSectionLooks looks);
    void EnterNextSection();
    VObj::CGuid FindStyle(const CParagraph& paragraph) const;
    CParagraphLooks GetLooks(const CParagraph& paragraph) const;
    CTableLooks GetLooks(const CPage& page, const CBlock& table, const CPosition& position) const;
    /// Makes letters narrower, if these may be.
    CParagraph Scale(CParagraph paragraph, double scale) const;
    CParagraph Condense(const CPage& page, const CParagraph& paragraph, VObj::COptional<int32_t> room = std::nullopt);
    void AddItem(CParagraph item, CParagraphLooks looks, int32_t markerWidth,
                 const VObj::COptional<int32_t>& further = std::nullopt);
};

}  // namespace OcrExport
