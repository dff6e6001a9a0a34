#pragma once

#include <DocumentProcessing/Blocks.h>
#include <ImageDocument/IImageDocument.h>
#include <TextLayout/IDocumentGlobalData.h>
#include <TextLayout/ITextStorage.h>

#include <algorithm>
#include <array>

/// A page as the writers of all formats see it: what is to be written, in reading order. Whatever the formats have in
/// common was decided when it was read (PageReading.h), so a writer knows nothing of storages, layouts or options of
/// other formats. Lengths of fonts and paragraphs are twentieths of a point.
namespace OcrExport {

struct CNote;

/// What was changed in a text after it was recognised, where a format shows that.
enum class EChange { None, Inserted, Deleted };

/// What programs count anew whenever pages change: the page's number, and how many there are.
enum class ECounted { Nothing, Page, AllPages };

/// One that stands in a line like a letter.
struct CSmallPicture;

/// Characters that look alike. Their size and font are always known.
struct CRun {
    VObj::CUnicodeString text;
    TextLayout::CCharParams params;
    /// The address that they lead to; mostly empty.
    VObj::CUnicodeString link = {};
    /// The footnote that they are the mark of; mostly null (Notes.h).
    std::shared_ptr<const CNote> note = nullptr;
    /// What stands in the place of its only character; mostly null (Word/SmallPictures.h).
    std::shared_ptr<const CSmallPicture> picture = nullptr;
    /// Only in running titles (RunningTitles.h).
    ECounted counted = ECounted::Nothing;
    EChange change = EChange::None;
};

struct CWord {
    /// In the text of its line.
    int32_t begin = 0;
    int32_t end = 0;
    VObj::CRect rect;
    /// What the letters stand on, seen upright.
    int32_t baseline = 0;
    /// Whether any of its characters is.
    bool isDoubtful = false;
    /// That of its characters on average, from 0 to 100; what somebody has typed is certain.
    int32_t confidence = 100;
    /// Its name in the language database; empty for a word that somebody has typed.
    VObj::CUnicodeString language;
};

/// A line as it stands on the page, for the formats that write places.
struct CLine {
    VObj::CUnicodeString text;
    /// One for each unit of the text. Characters that somebody has typed have places, too, between their neighbours.
    VObj::CArray<TextLayout::CRecognizedChar> chars;
    /// For each unit, as those of the paragraph's runs.
    TextLayout::TRuns<TextLayout::CCharParams> params;
    VObj::CArray<CWord> words;
    /// What else characters and words may be, if that was asked for.
    TextLayout::CReadings readings;
    VObj::CRect rect;
    /// That of the letters as they are seen.
    int32_t size = 0;
    /// Whether the last hyphen is there only because the word goes on in the next line.
    bool breaksWord = false;

    VObj::CUnicodeStringView GetText(const CWord& word) const {
        return VObj::CUnicodeStringView(text).substr(static_cast<std::size_t>(word.begin),
                                                     static_cast<std::size_t>(word.end - word.begin));
    }
};

/// The same text twice: as it flows and as it stands.
struct CParagraph {
    /// A U+000A ends a line where lines are kept; otherwise there are none, and no hyphens that only end a line.
    VObj::CArray<CRun> runs;
    VObj::CArray<CLine> lines;
    TextLayout::CParagraphFormat format;
    /// Null for a document that was never synthesised.
    VObj::CGuid style;
    TextLayout::EStyleRole role = TextLayout::EStyleRole::Text;
    /// Of a heading, from 1; -1 for none.
    int32_t level = -1;
    /// Whether the last hyphen is there only because the word goes on in the next paragraph.
    bool breaksWord = false;
    /// As the block says.
    bool isAside = false;
    /// Whether something cuts into its column that programs let it run around, so that its lines don't tell its width.
    bool isCut = false;
    /// The upright line at its left, as beside letterheads and quotations; mostly empty.
    VObj::CRect sideBar;

    /// As it is now.
    VObj::CUnicodeString GetText() const {
        return VObj::JoinStrings(runs, u"",
                                 [](const CRun& run) { return run.change != EChange::Deleted ? run.text : u""; });
    }
};

struct CNote {
    /// The number or sign that it has on its page.
    VObj::CUnicodeString mark;
    VObj::CArray<CParagraph> paragraphs;
};

enum class EContent { Text, Table, Picture, Separator };

struct CTableCell;

/// A block of the page. Which fields count follows from what it is.
struct CBlock {
    EContent content = EContent::Text;
    /// That of the layout's block, which may have become several here.
    VObj::CGuid id;
    VObj::CRect rect;
    /// Its corners, clockwise, if it is no upright rectangle.
    VObj::CArray<VObj::CPoint> outline;
    /// The same on the page's picture, whichever places were asked for.
    VObj::CRect onPicture;
    /// How texts and pictures are turned.
    DocumentProcessing::ETurn turn = DocumentProcessing::ETurn::None;

    /// Whether its letters have frames as high as their font, small ones too, since a file told their places.
    bool hasFileFonts = false;
    bool isRunningTitle = false;
    /// Whether the text stands outside the main flow, as a footnote does.
    bool isAside = false;
    VObj::CArray<CParagraph> paragraphs;
    /// Of a box, or a text in one: the lines around it (DrawnLines.h), or where its ground ends (Grounds.h); mostly
    /// empty. Of a picture in a cell that is larger: its own place.
    VObj::CRect frame;
    /// What such a box is filled with.
    Kavari::CBlockColor ground = Kavari::NoColor;

    /// Where columns and rows end, outer edges included.
    VObj::CArray<int32_t> columns;
    VObj::CArray<int32_t> rows;
    /// Whether all cells of a table, or a text in a box, have borders on all sides, as far as anybody has looked.
    bool hasLines = true;
    /// From top to bottom and from left to right.
    VObj::CArray<CTableCell> cells;

    /// Whether it is a part of the page's main text.
    bool IsInFlow() const { return content == EContent::Text && !isRunningTitle && !isAside; }
    /// Whether it is a text whose lines run upwards or downwards.
    bool IsSideways() const {
        using DocumentProcessing::ETurn;
        return content == EContent::Text && (turn == ETurn::Clockwise || turn == ETurn::CounterClockwise);
    }
    bool IsLevelLine() const { return content == EContent::Separator && !IsUprightLine() && !IsBox(); }
    /// Whether it is drawn behind the blocks that follow, which are more than texts below each other: it begins where
    /// its upper line stands, and has a frame.
    bool IsBox() const { return content == EContent::Separator && !frame.IsEmpty(); }
    /// Such a line stands beside texts and has no part in their flow.
    bool IsUprightLine() const {
        return content == EContent::Separator && rect.bottom - rect.top > rect.right - rect.left;
    }
};

/// Those of a cell, in the order of its borders, as CSS and office formats call them.
inline constexpr std::array<std::string_view, 4> CellSides{"top", "left", "bottom", "right"};
inline constexpr std::size_t TopSide = 0;
inline constexpr std::size_t LeftSide = 1;
inline constexpr std::size_t BottomSide = 2;
inline constexpr std::size_t RightSide = 3;

struct CTableCell {
    /// Counted in columns and rows; right and bottom lie beyond the cell.
    VObj::CRect grid;
    CBlock content;
    /// That of all its letters, which then have none of their own, where formats can colour cells.
    Kavari::CBlockColor ground = Kavari::NoColor;
    /// Which borders it has, where not all cells of its table have all.
    std::array<bool, CellSides.size()> borders{};

    int32_t GetColumnCount() const noexcept { return grid.right - grid.left; }
    int32_t GetRowCount() const noexcept { return grid.bottom - grid.top; }
};

/// A part of the page that has one colour, behind all that stands there.
struct CPageGround {
    VObj::CRect rect;
    Kavari::CBlockColor color = Kavari::NoColor;
};

/// A drawing behind texts, which is shown as a picture without these.
struct CBackdrop {
    VObj::CRect rect;
    /// What of that belongs to it; nothing for a picture that is shown as it is.
    VObj::CArray<VObj::CRect> parts;
};

/// A page's picture with the colours that its files have (Files/PackedPicture.cpp).
struct CChosenPicture;

struct CPage {
    /// As users count, from 1.
    int32_t number = 1;
    /// Places are those of the page's image, which has this size, or of the scan that it was made from.
    VObj::CSize size;
    int32_t resolution = 300;
    /// In twentieths of a point; the page's own size unless parameters say otherwise, and then the page fits into it.
    VObj::CSize paper;
    /// Null for a page without one, which is blank. What was to be hidden is painted over.
    VObj::CPtr<ImageDocument::IImageDocument> picture;
    /// Where it lies: all of the page, unless that had to fit into other paper.
    VObj::CRect pictureRect;
    /// Null until a part of the picture is first packed: all of it has to be looked at for that.
    mutable std::shared_ptr<const CChosenPicture> chosenPicture;
    /// From the scan to the picture; null only when nobody knows.
    VObj::CPtr<Image::ICoordinatesConverter> converter;
    VObj::CArray<CBlock> blocks;
    /// Whether most letters are those of a typewriter.
    bool isTyped = false;
    /// That of all of it, and those of its parts, as far as anybody has looked for them (Grounds.h).
    Kavari::CBlockColor ground = Kavari::NoColor;
    VObj::CArray<CPageGround> grounds;
    /// Coloured stripes, tabs and bars around its text (Stripes.h).
    VObj::CArray<CPageGround> stripes;
    /// What else is drawn behind its texts (Backdrops.h).
    VObj::CArray<CBackdrop> backdrops;
    /// Pictures in the margins and over the edges of bars that became tables, which no text makes room for.
    VObj::CArray<CBlock> logos;
    /// What the texts of columns run around, wherever they begin (CutColumns.h), from top to bottom.
    VObj::CArray<CBlock> floating;
    /// Where those texts stand; empty for a page on which nothing floats.
    VObj::CArray<VObj::CInterval> textColumns;

    /// Whether something is printed from one side of the paper to the other, so that no text begins where it does.
    bool IsAcross(const VObj::CRect& rect) const {
        return rect.left < resolution / 10 && rect.right > size.width - resolution / 10;
    }

    double ToPoints(double pixels) const { return pixels * 72 / resolution; }
    int32_t ToTwips(int32_t pixels) const { return static_cast<int32_t>(int64_t{pixels} * 1440 / resolution); }
    int32_t ToPixels(int32_t twips) const { return static_cast<int32_t>(int64_t{twips} * resolution / 1440); }
    VObj::CRect ToTwips(const VObj::CRect& rect) const {
        return {ToTwips(rect.left), ToTwips(rect.top), ToTwips(rect.right), ToTwips(rect.bottom)};
    }
};

/// The blocks of a page as they lie over each other: pictures below all else.
inline VObj::CArray<const CBlock*> GetFromBelow(const CPage& page) {
    VObj::CArray<const CBlock*> blocks;
    std::ranges::transform(page.blocks, std::back_inserter(blocks), [](const CBlock& block) { return &block; });
    std::ranges::stable_partition(blocks, [](const CBlock* block) { return block->content == EContent::Picture; });
    return blocks;
}

inline void Unite(VObj::CRect& rect, const VObj::CRect& other) {
    if (rect.IsEmpty()) {
        rect = other;
    } else if (!other.IsEmpty()) {
        rect = {std::min(rect.left, other.left), std::min(rect.top, other.top), std::max(rect.right, other.right),
                std::max(rect.bottom, other.bottom)};
    }
}

inline bool Touches(const VObj::CRect& a, const VObj::CRect& b) {
    return !a.IsEmpty() && !b.IsEmpty() && a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

/// That of a block, with the box around it.
inline VObj::CRect GetPlace(const CBlock& block) {
    return block.frame.IsEmpty() ? block.rect : block.frame;
}

/// Whether a block is an upright text without a box.
inline bool IsPlainText(const CBlock& block) {
    return block.content == EContent::Text && !block.paragraphs.empty() && block.frame.IsEmpty() && !block.IsSideways();
}

/// For a block that is a part of another one now.
inline void FitToLines(CBlock& block) {
    block.outline.clear();
    block.rect = {};
    for (const CParagraph& paragraph : block.paragraphs) {
        std::ranges::for_each(paragraph.lines, [&](const CLine& line) { Unite(block.rect, line.rect); });
    }
    block.onPicture = block.rect;
}

/// Removes texts whose paragraphs stand elsewhere now, but no boxes to fill in.
inline void EraseEmptyTexts(CPage& page) {
    std::erase_if(page.blocks, [](const CBlock& block) {
        return block.content == EContent::Text && block.paragraphs.empty() && block.frame.IsEmpty();
    });
}

/// Visits the texts of blocks, also those of table cells.
template <class Visit>
void ForEachText(std::span<const CBlock> blocks, const Visit& visit) {
    for (const CBlock& block : blocks) {
        if (block.content == EContent::Text) {
            visit(block);
        }
        for (const CTableCell& cell : block.cells) {
            ForEachText(std::span(&cell.content, 1), visit);
        }
    }
}

inline bool HasLetters(const CPage& page) {
    bool hasLetters = false;
    ForEachText(page.blocks, [&](const CBlock& block) { hasLetters = hasLetters || !block.paragraphs.empty(); });
    return hasLetters;
}

/// Visits the lines of all texts, each with the block that it stands in.
template <class Visit>
void ForEachLine(std::span<const CBlock> blocks, const Visit& visit) {
    ForEachText(blocks, [&](const CBlock& block) {
        for (const CParagraph& paragraph : block.paragraphs) {
            for (const CLine& line : paragraph.lines) {
                visit(line, block);
            }
        }
    });
}

}  // namespace OcrExport
