#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/Grounds.h"
#include "OcrExport/Page/PageColors.h"
#include "OcrExport/Word/WordWriter.h"
#include "Text/Colors.h"

#include <cmath>

/// How word processors get a page whose texts flow in its columns: each band of columns is a section.
namespace OcrExport {

using Kavari::TRtfExportOptions;
using VObj::CRect;

/// Where its first line begins, with the room above the letters.
static int32_t GetTextTop(const CPage& page, const CBlock& block) {
    return block.paragraphs.empty() ? page.ToTwips(block.rect.top) : Measure(page, block.paragraphs.front()).top;
}

/// The same, or where the box around the text can begin.
static int32_t GetTop(const CPage& page, const CBlock& block) {
    const int32_t top = GetTextTop(page, block);
    return block.frame.IsEmpty() ? top : std::max(page.ToTwips(block.frame.top), top - CFrame::MostDistance);
}

/// Where the highest line of a band begins; 0 for one without blocks.
static int32_t GetTop(const CPage& page, const CBand& band) {
    VObj::CArray<int32_t> tops;
    for (const CBand::CColumn& column : band.columns) {
        if (!column.blocks.empty()) {
            tops.push_back(GetTop(page, *column.blocks.front()));
        }
    }
    return tops.empty() ? 0 : std::max(std::ranges::min(tops), 0);
}

/// None for a single one.
static VObj::CArray<CSectionLooks::CColumn> MeasureColumns(const CPage& page, const CBand& band) {
    VObj::CArray<CSectionLooks::CColumn> columns;
    for (std::size_t i = 0; i < band.columns.size() && band.columns.size() > 1; ++i) {
        const CBand::CColumn& column = band.columns[i];
        const int32_t next = i + 1 < band.columns.size() ? band.columns[i + 1].left : column.right;
        columns.push_back({page.ToTwips(column.right - column.left), page.ToTwips(std::max(next - column.right, 0))});
    }
    return columns;
}

/// Whether a line of text stands beside a picture, and not at its upper or lower edge.
static bool IsBeside(const CLine& line, const CRect& picture) {
    const int32_t height = (picture.bottom - picture.top) / 4;
    const int32_t width = (picture.right - picture.left) / 4;
    return line.rect.top < picture.bottom - height && line.rect.bottom > picture.top + height &&
           (line.rect.right < picture.left + width || line.rect.left > picture.right - width);
}

/// Whether a picture stands beside texts of its column, which then run around it.
static bool HasTextBeside(const CBlock& block, const CBand::CColumn& column) {
    return block.content == EContent::Picture && std::ranges::any_of(column.blocks, [&](const CBlock* other) {
               return std::ranges::any_of(other->paragraphs, [&](const CParagraph& paragraph) {
                   return std::ranges::any_of(paragraph.lines,
                                              [&](const CLine& line) { return IsBeside(line, block.rect); });
               });
           });
}

/// The part of a column that pictures leave to the lines beside them. Programs leave that by themselves, so no indent
/// is to do it, too.
static CBand::CColumn FindRoomBesidePictures(const CBlock& block, const CBand::CColumn& column) {
    CBand::CColumn room = column;
    const auto narrow = [&](const CLine& line, const CRect& picture) {
        if (IsBeside(line, picture) && line.rect.left < picture.left) {
            room.right = std::min(room.right, picture.left);
        } else if (IsBeside(line, picture)) {
            room.left = room.left == column.left ? line.rect.left : std::min(room.left, line.rect.left);
        }
    };
    for (const CBlock* const other : column.blocks) {
        if (other->content != EContent::Picture) {
            continue;
        }
        for (const CParagraph& paragraph : block.paragraphs) {
            std::ranges::for_each(paragraph.lines, [&](const CLine& line) { narrow(line, other->rect); });
        }
    }
    return room;
}

/// Whether a picture behind a text that ends there is so low that it could come onto a page of its own.
static bool IsAtEnd(const CPage& page, const CBlock& block, int32_t textBottom) {
    constexpr int32_t usualMargin = 360;
    const CRect rect = page.ToTwips(block.rect);
    return block.content == EContent::Picture &&
           std::max(rect.top, textBottom) + rect.bottom - rect.top > page.paper.height - usualMargin;
}

/// Whether blocks that stand side by side in one column, as where a heading runs over several that it doesn't end,
/// would make it much longer than it is on the page.
static bool IsLonger(const CPage& page, const CBand::CColumn& column) {
    int32_t bottom = 0;
    int32_t written = 0;
    for (const CBlock* const block : column.blocks) {
        if (block->content != EContent::Separator && !HasTextBeside(*block, column)) {
            bottom = std::max(bottom, block->rect.bottom);
            written = std::max(written, block->rect.top) + block->rect.bottom - block->rect.top;
        }
    }
    return written - bottom > page.resolution / 2;
}

/// As little as printers can, so that what became a little longer still has room.
static int32_t GetLowestMargin(const CPage& page) {
    constexpr int32_t usual = 360;
    int32_t lowest = 0;
    std::ranges::for_each(page.blocks, [&](const CBlock& block) { lowest = std::max(lowest, block.rect.bottom); });
    return std::clamp((page.paper.height - page.ToTwips(lowest)) / 2, 0, usual);
}

static bool IsAtRight(const CBand::CColumn& column) {
    return std::ranges::all_of(column.blocks, [](const CBlock* block) {
        return block->content == EContent::Text && std::ranges::all_of(block->paragraphs, [](const CParagraph& each) {
                   return each.format.alignment == TextLayout::EAlignment::Right;
               });
    });
}

/// The outer columns of all bands reach to the edges of the page's text, and each a little further than its letters: a
/// font that is a little wider than the page's must not break the lines.
static void WidenColumns(const CPage& wholePage, VObj::CArray<CBand>& bands) {
    constexpr int32_t part = 50;
    int32_t left = wholePage.size.width;
    int32_t right = 0;
    for (const CBlock& block : wholePage.blocks) {
        left = std::min(left, block.rect.left);
        right = std::max(right, block.rect.right);
    }
    const int32_t spare = (right - left) / part + wholePage.resolution / 25;
    for (CBand& band : bands) {
        band.columns.front().left = left;
        band.columns.back().right = right + spare;
        band.columns.back().spare = spare;
        for (std::size_t i = 1; i < band.columns.size(); ++i) {
            CBand::CColumn& column = band.columns[i - 1];
            CBand::CColumn& next = band.columns[i];
            const int32_t gap = next.left - column.right;
            const auto widen = [&](const CBand::CColumn& each) {
                return std::max(std::min((each.right - each.left) / part + wholePage.resolution / 12, gap / 3), 0);
            };
            column.spare = widen(column);
            column.right += column.spare;
            next.left -= IsAtRight(next) ? widen(next) : 0;
        }
    }
}

/// The lines around a page can't be far from its text's edges; so these are moved.
static void KeepNear(const CPage& page, const CRect& frame, VObj::CArray<CBand>& bands) {
    const int32_t most = CFrame::MostDistance * page.resolution / 1440;
    for (CBand& band : bands) {
        band.columns.front().left = std::clamp(band.columns.front().left, frame.left, frame.left + most);
        band.columns.back().right = std::clamp(band.columns.back().right, frame.right - most, frame.right);
    }
}

/// The text begins as far below the lines around its page as on the scan, if programs can do so.
static void DrawAround(const CPage& page, const CRect& frame, CSectionLooks& looks) {
    const CRect lines{page.ToTwips(frame.left), page.ToTwips(frame.top), looks.paper.width - page.ToTwips(frame.right),
                      looks.paper.height - page.ToTwips(frame.bottom)};
    CRect& margins = looks.margins;
    margins.top = std::clamp(margins.top, lines.top, lines.top + CFrame::MostDistance);
    margins.bottom = std::max(lines.bottom, 0);
    looks.frame = {
        FindFrameStroke(page, frame),
        {std::max(margins.left - lines.left, 0), margins.top - lines.top, std::max(margins.right - lines.right, 0), 0}};
}

/// Finds boxes, bars and places to fill in. What stands sideways has no part in the page's columns, nor have upright
/// lines. Answers the place of the lines around the page.
CRect CWordWriter::PrepareForColumns(CPage& page) const {
    RemoveGroundEdges(page);
    const CRect frame = TakeFrames(page);
    if (Has(TRtfExportOptions::KeepTextAndBackgroundColor)) {
        TakeGrounds(page, GetGroundOfDoubts(params));
    }
    WriteBlanks(page);
    std::erase_if(page.blocks, [](const CBlock& block) { return block.IsSideways() || block.IsUprightLine(); });
    return frame;
}

/// What all sections of a page have in common.
CSectionLooks CWordWriter::MakePageLooks(const CPage& wholePage, const CRect& frame, const CBand& first) {
    const int32_t left = first.columns.front().left;
    const int32_t right = first.columns.back().right;
    lastHeader = Repeat(lastHeader, ReadTitles(wholePage, true, left, right, tools.pageCount));
    lastFooter = Repeat(lastFooter, ReadTitles(wholePage, false, left, right, tools.pageCount));
    CSectionLooks looks{wholePage.paper, {}, {}, true, lastHeader, lastFooter};
    looks.margins = {std::max(wholePage.ToTwips(left), 0), GetTop(wholePage, first),
                     std::max(wholePage.paper.width - wholePage.ToTwips(right), 0), GetLowestMargin(wholePage)};
    if (!frame.IsEmpty()) {
        DrawAround(wholePage, frame, looks);
    }
    return looks;
}

/// Where they all stand; empty without any.
static CRect FindNotes(const CPage& page) {
    CRect notes;
    for (const CBlock& block : page.blocks) {
        if (block.isAside) {
            Unite(notes, page.ToTwips(block.rect));
        }
    }
    return notes;
}

/// Each band of the page is a section of its own. Where blocks stand as no columns do, all keep their places.
void CWordWriter::AddColumns(const CPage& writtenPage) {
    CPage wholePage = writtenPage;
    const CRect frame = PrepareForColumns(wholePage);
    CPage page = WithoutTitles(wholePage);
    const CRect notes = FindNotes(page);
    TakeNotes(page);
    JoinBlocks(page);
    pageTurn.Mark(page);
    VObj::CArray<CBand> bands = FindBands(page);
    const auto isLonger = [&](const CBand& band) {
        return std::ranges::any_of(band.columns, [&](const auto& column) { return IsLonger(page, column); });
    };
    if (std::ranges::any_of(bands, isLonger)) {
        FinishTable();
        lastTable = nullptr;
        pageEnd = std::nullopt;
        AddPlaces(writtenPage);
        return;
    }
    if (bands.empty()) {
        bands = {{0, page.size.height, {{0, page.size.width, {}}}}};
    } else {
        WidenColumns(wholePage, bands);
        KeepEdges(page, wholePage, bands);
    }
    if (!frame.IsEmpty()) {
        KeepNear(page, frame, bands);
    }
    CSectionLooks looks = MakePageLooks(wholePage, frame, bands.front());
    const int32_t pageTop = looks.margins.top;
    const bool isAlone = !frame.IsEmpty() || std::ranges::any_of(writtenPage.blocks, &CBlock::IsSideways);
    int32_t bottom = GoOnWithSection(page, isAlone, bands, looks);
    int32_t lastColumnBottom = bottom;
    for (const CBand& band : bands) {
        looks.columns = MeasureColumns(page, band);
        if (!looks.columns.empty() && !looks.beginsPage) {
            // Programs differ in what they make of the room above a section's columns, so the last one above is longer.
            AddGap(GetTop(page, band), lastColumnBottom);
            bottom = std::max(bottom, lastColumnBottom);
        }
        EnterSection(looks);
        if (std::exchange(looks.beginsPage, false)) {
            AddSidewaysTexts(writtenPage);
            AddGap(GetTop(page, band), bottom);  // below the lines around the page
        }
        lastColumnBottom = AddBand(page, band, bottom);
    }
    if (looks.canGrow) {
        EndPage(page, bottom, notes, pageTop);
    } else {
        pageEnd = std::nullopt;
    }
}

/// Answers where its last column ends; `bottom` becomes where the longest one does.
int32_t CWordWriter::AddBand(const CPage& page, const CBand& band, int32_t& bottom) {
    const int32_t top = bottom;
    int32_t columnBottom = top;
    for (const CBand::CColumn& column : band.columns) {
        textWidth = page.ToTwips(column.right - column.left);
        if (&column != &band.columns.front()) {
            AddBreak(EBreak::Column);
        }
        columnBottom = top;
        if (band.columns.size() > 1 && &column == &band.columns.front()) {
            // Some programs would move the other columns down, too, also by the room in a box.
            constexpr int32_t thin = 40;
            const CBlock& first = *column.blocks.front();
            AddGap(std::max(GetTop(page, first), first.frame.IsEmpty() ? 0 : columnBottom + thin), columnBottom);
        }
        for (const CBlock* const block : column.blocks) {
            AddColumnBlock(page, *block, column, columnBottom);
        }
        bottom = std::max(bottom, columnBottom);
    }
    return columnBottom;
}

/// A blank line up to a height, which becomes the bottom.
void CWordWriter::AddGap(int32_t top, int32_t& bottom) {
    constexpr int32_t least = 40;
    if (top - bottom >= least) {
        CParagraphLooks looks;
        looks.lineDistance = top - bottom;
        CParagraph line;
        line.runs = {{u" ", {}}};  // programs may drop an empty line before a section
        AddParagraph(line, looks);
        bottom = top;
    }
}

/// Whether a single line has enough of it for letters of any font.
static bool HasRoomBehind(const CPage& page, const CParagraph& paragraph, const CBand::CColumn& column) {
    const CRect& line = paragraph.lines.front().rect;
    const int32_t room =
        page.ToTwips(column.right - column.left) - FindIndent(page, paragraph, column.left, column.right);
    return paragraph.lines.size() == 1 && 4 * page.ToTwips(line.right - line.left) < 3 * room;
}

/// Whether every line stands in the middle of a box, so that its place doesn't tell where the others would begin.
static bool AreCentred(const CPage& page, const CBlock& block) {
    return std::ranges::all_of(block.paragraphs, [&](const CParagraph& paragraph) {
        const CRect text = Measure(page, paragraph).rect;
        const int32_t aside = block.frame.left + block.frame.right - text.left - text.right;
        return paragraph.format.alignment == TextLayout::EAlignment::Center ||
               (paragraph.lines.size() == 1 && std::abs(aside) < text.bottom - text.top);
    });
}

static Kavari::CBlockColor MakeNearlyEqual(Kavari::CBlockColor color) {
    return Kavari::CBlockColor::FromChannels(color.Red(), color.Green(), static_cast<uint8_t>(color.Blue() ^ 1U));
}

/// The paragraphs of a box have the same indents: programs would else give each a box of its own.
CWordWriter::CBox CWordWriter::MakeBox(const CPage& page, const CBlock& block, const CBand::CColumn& column) {
    const CRect frame = page.ToTwips(block.frame);
    const CRect columnEdges = page.ToTwips({column.left, 0, column.right, 0});
    CRect text;
    for (const CParagraph& paragraph : block.paragraphs) {
        Unite(text, page.ToTwips(Measure(page, paragraph).rect));
    }
    const auto limit = [](int32_t distance) { return std::clamp(distance, 0, CFrame::MostDistance); };
    CBox made;
    CRect& distances = made.frame.distances;
    made.ground = block.ground;
    made.frame.stroke = block.hasLines ? FindFrameStroke(page, block.frame) : CStroke{5, block.ground};
    if (!block.paragraphs.empty()) {
        const CMeasures last = Measure(page, block.paragraphs.back());
        const auto lineCount = static_cast<int32_t>(block.paragraphs.back().lines.size());
        distances = {limit(text.left - frame.left), limit(GetTextTop(page, block) - frame.top), 0,
                     limit(frame.bottom - last.top - lineCount * last.lineDistance)};
        distances.right = std::min(distances.left, limit(frame.right - text.right));
        // Short words have room beside them, or those of a wider font would break.
        if (distances.right > distances.top && AreCentred(page, block)) {
            made.isCentred = true;
            distances.left = distances.right =
                std::max({distances.top, columnEdges.left - frame.left, frame.right - columnEdges.right});
        }
    }
    made.indent = std::max(frame.left + distances.left - columnEdges.left, 0);
    made.endIndent = std::max(columnEdges.right - frame.right + distances.right, 0);
    return made;
}

void CWordWriter::AddBoxedText(const CPage& page, const CBlock& block, const CBand::CColumn& column, int32_t& bottom) {
    box = MakeBox(page, block, column);
    // Programs join equal boxes below each other, and fill what is between them.
    if (isOtherBox) {
        ++box->endIndent;
        box->ground = block.ground == Kavari::NoColor ? block.ground : MakeNearlyEqual(block.ground);
    }
    isOtherBox = !isOtherBox;
    const auto addRoom = [&](int32_t height) {
        CParagraphLooks looks;
        looks.lineDistance = height;
        looks.indent = box->indent;
        looks.endIndent = box->endIndent;
        looks.frame = box->frame;
        looks.ground = box->ground;
        CParagraph line;
        line.runs = {{u" ", {}}};  // programs may drop an empty line before a section
        AddParagraph(line, looks);
        bottom += height;
    };
    if (block.paragraphs.empty()) {
        const CRect frame = page.ToTwips(block.frame);
        AddGap(frame.top, bottom);
        addRoom(frame.bottom - frame.top);
    }
    // Some programs repeat the room above the lower line below each paragraph, so it is an empty one.
    const int32_t roomBelow = block.paragraphs.size() > 1 ? std::exchange(box->frame.distances.bottom, 0) : 0;
    bottom += box->frame.distances.top;
    for (const CParagraph& paragraph : block.paragraphs) {
        AddColumnParagraph(page, Condense(page, paragraph), column, bottom);
    }
    if (roomBelow > 0) {
        addRoom(roomBelow);
    }
    bottom += box->frame.distances.bottom;
    box = std::nullopt;
}

/// `bottom` is where the last line ended, and then where this block does. What was set too low makes the next distance
/// shorter, so that a page stays one.
void CWordWriter::AddColumnBlock(const CPage& page, const CBlock& block, const CBand::CColumn& column,
                                 int32_t& bottom) {
    if (!block.frame.IsEmpty()) {
        AddBoxedText(page, block, column, bottom);
        return;
    }
    const CBand::CColumn beside = FindRoomBesidePictures(block, column);
    for (const CParagraph& own : block.paragraphs) {
        KeepGap(page, own, bottom);
        CParagraph paragraph = HasRoomBehind(page, own, column) ? own : Condense(page, own);
        const CRect first = own.lines.front().rect;
        const bool isBeside = first.left >= beside.left && first.right <= beside.right;
        for (CLine& line : paragraph.lines) {
            line.rect.left = isBeside ? std::max(line.rect.left, beside.left) : line.rect.left;
        }
        AddColumnParagraph(page, std::move(paragraph), isBeside ? beside : column, bottom);
    }
    CPosition position{std::nullopt, std::max(page.ToTwips(block.rect.left - column.left), 0),
                       std::max(page.ToTwips(column.right - block.rect.right), 0)};
    if (HasTextBeside(block, column) || IsAtEnd(page, block, bottom)) {
        position.place = page.ToTwips(block.rect);
        position.isInText = true;
        AddNonText(page, block, 0, position);
    } else if (block.content != EContent::Text && !block.IsUprightLine()) {
        const int32_t top = page.ToTwips(block.rect.top);
        // A line far below all texts, as above the title at a page's end, stays on its page when these become longer.
        constexpr int32_t most = 100;
        const bool isLastLine = block.content == EContent::Separator && &block == column.blocks.back();
        AddGap(isLastLine ? top - std::clamp((top - bottom) / 10, 0, most) : top, bottom);
        AddNonText(page, block, textWidth, position);
        bottom += page.ToTwips(block.rect.bottom - block.rect.top);
    }
}

/// Where the ground behind a line ends: with its column, with a narrow box, or with the letters if it is a marker's.
static int32_t FindGroundEnd(const CPage& page, Kavari::CBlockColor ground, const CRect& line,
                             const CBand::CColumn& column) {
    const CPageColors colors(page);
    const int32_t y = (line.top + line.bottom) / 2;
    const auto isGround = [&](int32_t x) {
        const Kavari::CBlockColor seen = colors.Get(x, y);
        return TextLayout::GetDistance(seen, ground) < TextLayout::GetDistance(seen, Kavari::WhiteColor);
    };
    const int32_t beside = line.right + (line.bottom - line.top) / 3;
    // Columns are a little wider than their texts.
    const int32_t end = std::max(column.right - (column.right - column.left) / 50 - page.resolution / 8, beside + 1);
    int32_t x = beside;
    while (x < end && isGround(x)) {
        ++x;
    }
    return x == end ? column.right : x == beside ? line.right : x;
}

/// A paragraph keeps its ground where that fills the column or a box. Answers how far before the column's end it ends.
static int32_t FitGround(const CPage& page, const CParagraph& paragraph, const CBand::CColumn& column,
                         CParagraphLooks& looks) {
    if (looks.ground == Kavari::NoColor) {
        return 0;
    }
    const CRect& line = paragraph.lines.front().rect;
    const int32_t end = FindGroundEnd(page, looks.ground, line, column);
    const bool isInBox = looks.alignment == TextLayout::EAlignment::Left && !IsRightToLeft(paragraph) &&
                         end - Measure(page, paragraph).rect.right > line.bottom - line.top;
    const int32_t beside = page.ToTwips(column.right - end);
    looks.ground = beside == 0 || isInBox ? looks.ground : Kavari::NoColor;
    return beside;
}

/// To a whole millimetre: lines of a scan that begin below each other do so nearly. Texts get no less room.
static int32_t RoundIndent(int32_t twips) {
    constexpr int32_t millimetre = 57;
    return twips / millimetre * millimetre;
}

namespace {

/// The edges of a column as lines meet them: those that run to the left begin at the right one.
struct CLineRoom {
    const CPage& page;
    const CBand::CColumn& column;
    bool isRightToLeft = false;

    int32_t GetWidth() const { return page.ToTwips(column.right - column.left); }
    /// How far inside the column something begins.
    int32_t GetStart(const CRect& rect) const {
        return page.ToTwips(isRightToLeft ? column.right - rect.right : rect.left - column.left);
    }
    /// How far before the column's end it ends.
    int32_t GetRest(const CRect& rect) const {
        return GetWidth() - GetStart(rect) - page.ToTwips(rect.right - rect.left);
    }
};

/// `rect` is that of the paragraph.
void FitIndents(const CLineRoom& room, const CParagraph& paragraph, const CRect& rect, CParagraphLooks& looks) {
    using TextLayout::EAlignment;
    const int32_t width = room.GetWidth();
    const int32_t start = room.GetStart(rect);
    const int32_t end = room.GetRest(rect);
    const int32_t besideGround = FitGround(room.page, paragraph, room.column, looks);
    if (looks.ground != Kavari::NoColor && besideGround == 0 && start > width / 10 &&
        std::abs(start - end) < width / 25) {
        looks.alignment = EAlignment::Center;  // an indent would have no ground
        looks.indent = looks.firstLineIndent = 0;
    }
    if (looks.alignment == EAlignment::Left) {
        const int32_t first = room.GetStart(paragraph.lines.front().rect);
        const int32_t others = paragraph.lines.size() > 1 ? room.GetStart(paragraph.lines[1].rect) : first;
        // What is less than half a letter wide comes from the scan, too.
        const auto round = [&](int32_t indent) {
            return std::abs(indent) < looks.lineDistance / 3 ? 0 : RoundIndent(indent);
        };
        looks.indent = std::max(round(others), 0);
        looks.firstLineIndent = std::max(round(first - others), -looks.indent);
        // Lines that end far from the edge do so in the middle of a text, too, unless only long words had no room
        // there.
        const int32_t most = room.page.ToTwips(FindMostWidth(paragraph));
        const bool isNarrow = paragraph.lines.size() > 1 && end > width / 10 && most < width - start;
        looks.endIndent = looks.ground != Kavari::NoColor ? besideGround
                          : isNarrow                      ? (end + width - start - most) / 2
                                                          : 0;
    } else if (looks.alignment == EAlignment::Right) {
        looks.endIndent = end > width / 5 ? end : room.isRightToLeft ? 0 : room.page.ToTwips(room.column.spare);
    } else if (std::abs(start - end) > width / 25) {
        looks.indent = std::max(start - end, 0);
        looks.endIndent = std::max(end - start, 0);
    }
}

}  // namespace

/// Gives a paragraph's lines a distance in hundredths of its font's own, if all its letters have one size. A line that
/// stands alone has just that of the font.
int32_t CWordWriter::FitLines(const CParagraph& paragraph, CMeasures& measures) {
    const TextLayout::CCharParams& looks = paragraph.runs.front().params;
    const bool isEven = std::ranges::all_of(paragraph.runs, [&](const CRun& run) {
        return run.params.size == looks.size && run.params.fontName == looks.fontName;
    });
    const int32_t usual = isEven ? fitter.FindLineHeight(looks) : 0;
    constexpr int32_t least = 85;  // programs would cut the letters of closer lines
    constexpr int32_t nearly = 2;
    int32_t share = usual == 0 ? 0 : paragraph.lines.size() == 1 ? 100 : 100 * measures.lineDistance / usual;
    if (share < least) {
        return 0;
    }
    share = std::abs(share - 100) <= nearly ? 100 : share;
    const int32_t distance = usual * share / 100;
    // Office programs put what wide lines have more than their font below the letters, close ones lose it above them.
    measures.top = std::max(measures.top + measures.lineDistance - std::min(distance, usual), 0);
    measures.lineDistance = distance;
    return share;
}

/// Columns are a little wider than their texts. Lines that would break elsewhere for that end where they do on the
/// page, and so do those that fill their column.
void CWordWriter::KeepLineBreaks(const CParagraph& paragraph, int32_t width, int32_t firstLineIndent, int32_t spare,
                                 CParagraphLooks& looks) {
    if (paragraph.lines.size() < 2 || looks.alignment != TextLayout::EAlignment::Left || !looks.tabs.empty()) {
        return;
    }
    const auto room = fitter.FindRoom(paragraph, firstLineIndent, looks.item ? looks.item->markerLength : 0);
    const int32_t own = width - looks.indent - looks.endIndent;
    if (room && (looks.isJustified || own >= room->second)) {
        // Other programs measure a little differently.
        const int32_t inside = std::min((room->second - room->first) / 2, looks.isJustified ? 10 : 60);
        const int32_t kept = std::clamp(own - spare, room->first + inside, room->second - inside);
        looks.endIndent += std::max(own - kept, 0);
    }
}

void CWordWriter::AddColumnParagraph(const CPage& page, CParagraph paragraph, const CBand::CColumn& column,
                                     int32_t& bottom) {
    VObj::CArray<CTabStop> tabs = MakeTabs(page, paragraph, column.left, column.right);
    CMeasures measures = Measure(page, paragraph);
    const int32_t lineShare = FitLines(paragraph, measures);
    const CLineRoom room{page, column, IsRightToLeft(paragraph)};
    CParagraphLooks looks = GetLooks(paragraph);
    looks.tabs = std::move(tabs);
    looks.spaceBefore = std::max(measures.top - bottom, 0);
    looks.lineDistance = measures.lineDistance;
    looks.lineShare = lineShare;
    bottom += looks.spaceBefore + looks.lineDistance * static_cast<int32_t>(paragraph.lines.size());
    FitIndents(room, paragraph, measures.rect, looks);
    if (looks.alignment != TextLayout::EAlignment::Left) {
        // The indent that puts a text where it stands leaves just the room that it had in its own font. The lines of
        // cells need some, too.
        constexpr int32_t line = 20;
        const int32_t spare = std::max(room.GetWidth() - fitter.FindWidth(paragraph) * 21 / 20 - line, 0);
        looks.indent = std::min(looks.indent, spare);
        looks.endIndent = std::min(looks.endIndent, spare);
    }
    if (box) {
        looks.frame = box->frame;
        looks.ground = box->ground;
        looks.indent = box->indent;
        looks.endIndent = box->endIndent;
        looks.firstLineIndent = box->isCentred ? 0 : std::max(looks.firstLineIndent, 0);
        looks.alignment = box->isCentred ? TextLayout::EAlignment::Center : looks.alignment;
    }
    looks.item = Has(TRtfExportOptions::UseDocumentStructure) ? lists.Next(paragraph) : std::nullopt;
    const int32_t spare = page.ToTwips(column.spare);
    if (!looks.item) {
        if (!box) {
            KeepLineBreaks(paragraph, room.GetWidth(), looks.firstLineIndent, spare, looks);
        }
        AddParagraph(paragraph, looks);
        return;
    }
    const CLine& line = paragraph.lines.front();
    const auto textBegin = std::min(static_cast<std::size_t>(looks.item->markerLength), line.chars.size() - 1);
    const int32_t marker = box ? box->indent : std::max(RoundIndent(room.GetStart(line.rect)), 0);
    const int32_t text = std::max(RoundIndent(room.GetStart(line.chars[textBegin].rect)), marker + 1);
    const bool isHanging =
        !box && (paragraph.lines.size() == 1 || 2 * room.GetStart(paragraph.lines[1].rect) > marker + text);
    // The texts of a list begin below each other.
    constexpr int32_t nearly = 120;
    const int32_t usual = itemIndents.try_emplace(looks.item->list, text).first->second;
    looks.indent = std::abs(usual - text) < nearly ? std::max(usual, marker + 1) : text;
    const int32_t markerWidth = looks.indent - marker;
    const int32_t beforeText = isHanging ? 0 : markerWidth;
    KeepLineBreaks(paragraph, room.GetWidth() + beforeText, beforeText, spare, looks);
    AddItem(paragraph, std::move(looks), markerWidth, isHanging);
}

}  // namespace OcrExport
