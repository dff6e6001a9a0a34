#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/Initials.h"
#include "OcrExport/Page/PageColors.h"
#include "OcrExport/Word/SmallPictures.h"
#include "OcrExport/Word/WordWriter.h"
#include "Text/Colors.h"
#include "Text/LineLooks.h"

#include <cmath>

/// How word processors get a paragraph that stands in a column: its indents, the distance of its lines, where they
/// break.
namespace OcrExport {

using Kavari::TRtfExportOptions;
using VObj::CRect;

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

/// The edges of a column as lines meet them: those that run to the left begin at the right one.
struct CLineRoom {
    const CPage& page;
    const CBand::CColumn& column;
    bool isRightToLeft = false;

    int32_t GetWidth() const { return page.ToTwips(column.right - column.left); }
    int32_t GetSpare() const { return page.ToTwips(column.spare); }
    /// How far inside the column something begins.
    int32_t GetStart(const CRect& rect) const {
        return page.ToTwips(isRightToLeft ? column.right - rect.right : rect.left - column.left);
    }
    /// How far before the column's end it ends.
    int32_t GetRest(const CRect& rect) const {
        return GetWidth() - GetStart(rect) - page.ToTwips(rect.right - rect.left);
    }
};

/// Where half of the lines behind the first one begin. A few may stand beside a large initial.
static int32_t FindUsualStart(const CLineRoom& room, const CParagraph& paragraph) {
    VObj::CArray<int32_t> starts;
    std::transform(paragraph.lines.begin() + 1, paragraph.lines.end(), std::back_inserter(starts),
                   [&](const CLine& line) { return room.GetStart(line.rect); });
    return TextLayout::MedianOf(std::move(starts));
}

/// `rect` is that of the paragraph.
void CWordWriter::FitIndents(const CLineRoom& room, const CParagraph& paragraph, const CRect& rect,
                             CParagraphLooks& looks) {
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
        const int32_t others = paragraph.lines.size() > 1 ? FindUsualStart(room, paragraph) : first;
        // What is less than half a letter wide comes from the scan, too. That of small letters may be less than what
        // others are rounded to.
        const auto round = [&](int32_t indent) {
            const int32_t rounded = RoundIndent(indent);
            return std::abs(indent) < looks.lineDistance / 3 ? 0 : rounded != 0 ? rounded : indent;
        };
        if (lastStart.column != room.column.left || std::abs(lastStart.seen - others) > looks.lineDistance / 4) {
            lastStart = {room.column.left, others, std::max(round(others), 0)};
        }
        looks.indent = lastStart.indent;
        looks.firstLineIndent = std::max(round(first - others), -looks.indent);
        // Lines that end far from the edge do so in the middle of a text, too, unless only long words had no room
        // there.
        const int32_t most = room.page.ToTwips(FindMostWidth(paragraph));
        const bool isNarrow = paragraph.lines.size() > 1 && end > width / 10 && most < width - start;
        looks.endIndent = looks.ground != Kavari::NoColor ? besideGround
                          : isNarrow                      ? (end + width - start - most) / 2
                                                          : 0;
    } else if (looks.alignment == EAlignment::Right) {
        const int32_t spare = room.isRightToLeft ? 0 : room.page.ToTwips(room.column.spare);
        looks.endIndent = end > spare + looks.lineDistance / 2 ? end : spare;
    } else if (std::abs(start - end) > width / 25) {
        looks.indent = std::max(start - end, 0);
        looks.endIndent = std::max(end - start, 0);
    }
}

/// Gives a paragraph's lines a distance in hundredths of its font's own, if all its letters have one size. A line that
/// stands alone has just that of the font.
int32_t CWordWriter::FitLines(const CParagraph& paragraph, CMeasures& measures, bool isAlone) {
    const TextLayout::CCharParams& looks = paragraph.runs.front().params;
    const bool isEven = std::ranges::all_of(paragraph.runs, [&](const CRun& run) {
        return run.params.size == looks.size && run.params.fontName == looks.fontName;
    });
    const int32_t usual = isEven ? fitter.FindLineHeight(looks) : 0;
    constexpr int32_t least = 85;  // programs would cut the letters of closer lines
    constexpr int32_t nearly = 2;
    int32_t share = usual == 0 ? 0 : isAlone ? 100 : 100 * measures.lineDistance / usual;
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

CMeasures CWordWriter::MeasureInFont(const CPage& page, const CParagraph& paragraph) {
    CMeasures measures = Measure(page, paragraph);
    FitLines(paragraph, measures, paragraph.lines.size() == 1);
    return measures;
}

/// Lines that follow each other closely, as on receipts, get no more room than they have there, or the last ones would
/// come onto another page.
static void LowerLine(const CParagraph& paragraph, int32_t lastBottom, CMeasures& measures, int32_t& share) {
    const int32_t end = measures.top + measures.lineDistance;
    const int32_t distance = std::max(end - lastBottom, FindLeastLineDistance(paragraph));
    if (distance < measures.lineDistance) {
        share = share * distance / measures.lineDistance;
        measures = {measures.rect, distance, end - distance};
    }
}

/// A picture stands on the line of its text, and makes that as high as it is: of several lines that can't be read, too.
static void MakeRoomForPictures(const CParagraph& paragraph, CMeasures& measures) {
    int32_t highest = 0;
    for (const CRun& run : paragraph.runs) {
        highest = std::max(highest, run.picture != nullptr ? run.picture->size.height : 0);
    }
    const int32_t belowLetters = measures.lineDistance / 5;
    const int32_t missing = std::clamp(highest + belowLetters - measures.lineDistance, 0, measures.top);
    if (paragraph.lines.size() == 1) {
        measures.top -= missing;
        measures.lineDistance += missing;
    }
}

/// Where the lines of stretched paragraphs end, before the end of their column: texts below each other end together,
/// however straight their scan is.
int32_t CWordWriter::FindSharedEnd(int32_t end) {
    constexpr int32_t nearly = 120;
    const auto known = std::ranges::find_if(textEnds, [=](int32_t each) { return std::abs(each - end) < nearly; });
    return known != textEnds.end() ? *known : textEnds.emplace_back(end);
}

/// How much of a paragraph stands before where its other lines begin: an item's marker, or all before a tab that has no
/// stop.
static int32_t GetMarkerLength(const CParagraph& paragraph, const CParagraphLooks& looks) {
    return looks.item           ? looks.item->markerLength
           : looks.tabs.empty() ? static_cast<int32_t>(paragraph.GetText().find(u'\t') + 1)
                                : 0;
}

/// Stretched lines all end where others do, so the letters of another font become a little narrower or wider to break
/// where they do on the page. `widths` are those that lines may have for that.
void CWordWriter::FillColumn(const CLineRoom& column, CParagraph& paragraph, int32_t width, int32_t firstLineIndent,
                             const VObj::COptional<std::pair<int32_t, int32_t>>& widths, CParagraphLooks& looks) {
    constexpr int32_t inside = 10;  // other programs measure a little differently
    constexpr double narrowest = 0.95;
    constexpr double widest = 1.06;
    int32_t end = width;
    std::ranges::for_each(paragraph.lines, [&](const CLine& line) { end = std::min(end, column.GetRest(line.rect)); });
    looks.endIndent = FindSharedEnd(std::max(end - 2 * inside, 0));
    if (!Has(TRtfExportOptions::KeepCharacterSpacing)) {
        return;
    }
    const int32_t own = width - looks.endIndent;
    const double least = widths ? std::ceil(100.0 * (own + inside) / widths->second) / 100 : 1;
    const double most = widths ? std::floor(100.0 * (own - inside) / widths->first) / 100 : 1;
    double scale = std::min(std::max(least, 1.0), most);
    if (!widths || scale < narrowest || scale > widest) {  // then there are at least no more lines
        const int32_t markerLength = GetMarkerLength(paragraph, looks);
        const auto isLonger = [&] {
            return fitter.CountLines(paragraph, (own - inside) / scale, firstLineIndent, markerLength) >
                   paragraph.lines.size();
        };
        for (scale = 1; scale > narrowest && isLonger();) {
            scale -= 0.01;
        }
    }
    for (CRun& run : paragraph.runs) {
        run.params.scaling = static_cast<int32_t>(std::lround(run.params.scaling * scale));
    }
}

/// A line alone that is a little wider in its font than on the page would become two, and move all below it. So its
/// letters lose what is missing. Answers how much room it needs with those that it had.
int32_t CWordWriter::KeepLineWhole(int32_t width, CParagraph& paragraph, int32_t firstLineIndent,
                                   int32_t markerLength) {
    constexpr int32_t spare = 10;      // other programs measure a little differently
    constexpr double narrowest = 0.9;  // or its font is quite another one
    const auto widths = fitter.FindRoom(paragraph, firstLineIndent, markerLength);
    const int32_t needed = widths ? widths->first + spare : 0;
    const double scale = double(width - firstLineIndent) / std::max(needed - firstLineIndent, 1);
    if (needed > width && scale > narrowest) {
        paragraph = Scale(std::move(paragraph), scale);
    }
    return needed;
}

/// Columns are a little wider than their texts. Lines that would break elsewhere for that end where they do on the
/// page. Those of an item may begin further out than its text. Of several lines, only the last one has places to fill
/// in.
void CWordWriter::KeepLineBreaks(const CLineRoom& column, CParagraph& paragraph, int32_t further,
                                 CParagraphLooks& looks) {
    if (!looks.tabs.empty() && (paragraph.lines.size() == 1 || looks.tabs.back().hasDots)) {
        return;
    }
    const int32_t markerLength = GetMarkerLength(paragraph, looks);
    const int32_t firstLineIndent = looks.item ? further : markerLength > 0 ? 0 : looks.firstLineIndent;
    const bool hasOthersOverleaf = looks.isJustified && pageTurn.EndsOpenWith(paragraph);
    if (paragraph.lines.size() == 1 && !hasOthersOverleaf) {
        const int32_t room = column.GetWidth() + further - looks.indent;
        const int32_t needed = KeepLineWhole(room, paragraph, firstLineIndent, markerLength);
        looks.endIndent = std::min(looks.endIndent, std::max(room - needed, 0));
        return;
    }
    if (looks.alignment != TextLayout::EAlignment::Left) {
        return;
    }
    CParagraph belowInitial = paragraph;  // the lines beside one tell nothing of the column
    belowInitial.lines.erase(belowInitial.lines.begin(), belowInitial.lines.begin() + looks.initialLines);
    const auto widths = belowInitial.lines.empty() || paragraph.isCut
                            ? std::nullopt
                            : fitter.FindRoom(belowInitial, firstLineIndent, markerLength);
    const int32_t width = column.GetWidth() + further - looks.indent;
    const int32_t own = width - looks.endIndent;
    if (looks.isJustified) {
        FillColumn(column, paragraph, width, firstLineIndent, widths, looks);
    } else if (widths && (own >= widths->second || own < widths->first)) {
        const int32_t inside = std::min((widths->second - widths->first) / 2, 60);
        const int32_t kept = std::clamp(own - column.GetSpare(), widths->first + inside, widths->second - inside);
        looks.endIndent = std::max(looks.endIndent + own - kept, 0);
    }
}

/// Programs break a word that is wider than its line. So it gets the room that indents take, and what is still missing
/// its letters lose. The paragraphs of a box keep their indents.
void CWordWriter::KeepWordsWhole(const CLineRoom& column, CParagraph& paragraph, CParagraphLooks& looks) {
    constexpr int32_t spare = 10;      // other programs measure a little differently
    constexpr double narrowest = 0.8;  // where others would become narrow, too
    const TextLayout::CCharParams& letters = paragraph.runs.front().params;
    const int32_t word = fitter.FindWidestWord(paragraph);
    if (word == 0 || !looks.tabs.empty()) {
        return;
    }
    int32_t none = 0;
    int32_t& beforeFirst = paragraph.lines.size() == 1 ? looks.firstLineIndent : none;
    const int32_t needed = word + spare + (letters.isItalic ? letters.size / 12 : 0);
    int32_t missing = needed + looks.indent + beforeFirst + looks.endIndent - column.GetWidth();
    for (int32_t* const indent : {&beforeFirst, box ? &none : &looks.endIndent, box ? &none : &looks.indent}) {
        const int32_t given = std::clamp(missing, 0, std::max(*indent, 0));
        *indent -= given;
        missing -= given;
    }
    const bool isAlone = paragraph.lines.size() == 1 && paragraph.lines.front().words.size() == 1;
    if (const double scale = double(needed - missing) / needed; missing > 0 && (isAlone || scale > narrowest)) {
        paragraph = Scale(std::move(paragraph), scale);
    }
}

/// Of what stands in a column; cells have none.
static bool IsLast(const CParagraph& paragraph, const CBand::CColumn& column) {
    const CBlock* const last = column.blocks.empty() ? nullptr : column.blocks.back();
    return last != nullptr && !last->paragraphs.empty() && !paragraph.lines.empty() &&
           !last->paragraphs.back().lines.empty() &&
           last->paragraphs.back().lines.front().rect == paragraph.lines.front().rect;
}

/// A line alone at the end of a page tells neither the distance of those that its paragraph has overleaf, nor where
/// they begin: they stand as those of the last paragraph do that began there. Null for any other line.
const CWordWriter::CLineLooks* CWordWriter::FindLinesOverleaf(const CLineRoom& room,
                                                              const CParagraph& paragraph) const {
    constexpr int32_t nearly = 60;
    const bool isLike = lastLines && !box && room.page.number < tools.pageCount && paragraph.lines.size() == 1 &&
                        pageTurn.EndsOpenWith(paragraph) &&
                        GetAlignmentByText(paragraph) == TextLayout::EAlignment::Left &&
                        paragraph.runs.front().params.size == lastLines->size &&
                        std::abs(room.GetStart(paragraph.lines.front().rect) - lastLines->start) < nearly;
    return isLike ? &*lastLines : nullptr;
}

/// Programs write the numbers of lists as large as their texts. Those of steps may be as high as two lines, which would
/// else all be that far apart.
static void GiveNumberSizeOfText(CParagraph& paragraph) {
    const int32_t length = TextLayout::GetMarkerLength(paragraph.GetText());
    int32_t end = 0;
    const auto text = std::ranges::find_if(paragraph.runs, [&](const CRun& run) {
        end += static_cast<int32_t>(run.text.size());
        return end > length;
    });
    if (text != paragraph.runs.end()) {
        std::for_each(paragraph.runs.begin(), text, [&](CRun& run) { run.params.size = text->params.size; });
    }
}

void CWordWriter::AddColumnParagraph(const CPage& page, CParagraph paragraph, const CBand::CColumn& column,
                                     int32_t& bottom) {
    if (Has(TRtfExportOptions::UseDocumentStructure) && paragraph.format.listLevel.value_or(-1) >= 0) {
        GiveNumberSizeOfText(paragraph);
    }
    const bool isInCell = column.blocks.empty();
    const VObj::COptional<CInitial> initial = isInCell || box ? std::nullopt : TakeInitial(paragraph);
    VObj::CArray<CTabStop> tabs = MakeTabs(page, paragraph, column.left, column.right);
    const CLineRoom room{page, column, IsRightToLeft(paragraph)};
    CMeasures measures = Measure(page, paragraph);
    const CLineLooks* const overleaf = FindLinesOverleaf(room, paragraph);
    if (overleaf != nullptr) {
        measures.top = std::max(measures.top + measures.lineDistance - overleaf->lineDistance, 0);
        measures.lineDistance = overleaf->lineDistance;
    }
    const int32_t lineDistance = measures.lineDistance;
    const bool isAlone = paragraph.lines.size() == 1 && overleaf == nullptr;
    int32_t lineShare = FitLines(paragraph, measures, isAlone);
    const auto isHigh = [&](const CRun& run) {  // as letters are no higher above what they stand on
        return run.picture != nullptr &&
               (run.picture->size.height - run.picture->depth) * 5 > 4 * measures.lineDistance;
    };
    if (std::ranges::any_of(paragraph.runs, isHigh)) {
        lineShare = std::max(lineShare, 100);  // programs cut pictures that are higher than their line
        MakeRoomForPictures(paragraph, measures);
    } else if (isAlone) {
        LowerLine(paragraph, bottom, measures, lineShare);
    }
    CParagraphLooks looks = GetLooks(paragraph);
    looks.place = floatingPlace;
    looks.tabs = std::move(tabs);
    if (initial) {
        AddGap(measures.top, bottom);  // a paragraph's own would part it from its initial
    }
    looks.spaceBefore = GetRoomAbove(measures.top, bottom);
    looks.lineDistance = measures.lineDistance;
    looks.lineShare = lineShare;
    looks.endsColumn = !GetSection()->columns.empty() && IsLast(paragraph, column);
    bottom = std::max(bottom, measures.top) + looks.lineDistance * static_cast<int32_t>(paragraph.lines.size());
    FitIndents(room, paragraph, measures.rect, looks);
    if (initial) {
        looks.initialLines = initial->lineCount;
        looks.alignment = TextLayout::EAlignment::Left;
        looks.indent = std::max(RoundIndent(room.GetStart(initial->rect)), 0);
        looks.firstLineIndent = 0;
    }
    const int32_t inset = page.ToTwips(column.inset);
    const bool isAtEdge = looks.alignment == TextLayout::EAlignment::Left && looks.indent < inset &&
                          looks.firstLineIndent == 0 && paragraph.lines.size() == 1;
    if (looks.alignment != TextLayout::EAlignment::Left || isAtEdge) {
        // The indent that puts a text where it stands leaves just the room that it had in its own font. The lines of
        // cells need some, too.
        constexpr int32_t line = 20;
        const int32_t spare = std::max(room.GetWidth() - fitter.FindWidth(paragraph) * 21 / 20 - line, 0);
        looks.indent = std::min(isAtEdge ? inset : looks.indent, spare);
        looks.endIndent = std::min(looks.endIndent, spare);
    }
    if (const CRect& bar = paragraph.sideBar; !bar.IsEmpty()) {
        const int32_t distance = looks.indent - page.ToTwips(bar.right - column.left);
        looks.frame = {FindStroke(page, bar), {std::max(distance, 0), 0, 0, 0}, true};
    }
    if (box) {
        // The lines of a program are indented, too.
        const int32_t inside = looks.firstLineIndent + (paragraph.lines.size() == 1 ? looks.indent - box->indent : 0);
        looks.frame = box->frame;
        looks.ground = box->ground;
        looks.indent = box->indent;
        looks.endIndent = box->endIndent;
        looks.firstLineIndent = box->isCentred ? 0 : std::max(inside, 0);
        looks.alignment = box->isCentred ? TextLayout::EAlignment::Center : looks.alignment;
    }
    looks.item = Has(TRtfExportOptions::UseDocumentStructure) ? lists.Next(paragraph) : std::nullopt;
    if (looks.item) {
        AddColumnItem(room, std::move(paragraph), std::move(looks));
        return;
    }
    if (overleaf != nullptr) {
        looks.indent = overleaf->indent;
        looks.firstLineIndent = overleaf->firstLineIndent;
        looks.endIndent = overleaf->endIndent;
        KeepLineWhole(room.GetWidth() - looks.indent - looks.endIndent, paragraph, looks.firstLineIndent, 0);
    } else if (!box) {
        KeepLineBreaks(room, paragraph, 0, looks);
    }
    KeepWordsWhole(room, paragraph, looks);
    if (paragraph.lines.size() > 1 && !isInCell && !box && !initial) {
        lastLines = {room.GetStart(paragraph.lines.front().rect),
                     paragraph.runs.front().params.size,
                     lineDistance,
                     looks.indent,
                     looks.firstLineIndent,
                     looks.endIndent};
    }
    if (initial) {
        paragraph.runs.insert(paragraph.runs.begin(), initial->run);
    }
    AddParagraph(paragraph, looks);
}

/// Its marker hangs before its text, unless the other lines begin below the marker or further out.
void CWordWriter::AddColumnItem(const CLineRoom& room, CParagraph paragraph, CParagraphLooks looks) {
    const CLine& line = paragraph.lines.front();
    const auto textBegin = std::min(static_cast<std::size_t>(looks.item->markerLength), line.chars.size() - 1);
    const int32_t marker = box ? box->indent : std::max(RoundIndent(room.GetStart(line.rect)), 0);
    const auto isPlaceToFillIn = [&](const CWord& word) {
        return word.begin == word.end && static_cast<std::size_t>(word.begin) == textBegin;
    };
    const auto first = std::ranges::find_if(line.words, isPlaceToFillIn);
    const CRect& textRect = first != line.words.end() ? first->rect : line.chars[textBegin].rect;
    const int32_t text = std::max(RoundIndent(room.GetStart(textRect)), marker + 1);
    constexpr int32_t nearly = 120;
    VObj::COptional<int32_t> further;
    if (box) {
        further = 0;
    } else if (paragraph.lines.size() > 1 && 2 * room.GetStart(paragraph.lines[1].rect) <= marker + text) {
        const int32_t before = marker - std::max(RoundIndent(FindUsualStart(room, paragraph)), 0);
        further = 2 * before < nearly ? 0 : before;
    }
    // The texts of a list begin below each other.
    const int32_t usual = itemIndents.try_emplace(looks.item->list, text).first->second;
    looks.indent = std::abs(usual - text) < nearly ? std::max(usual, marker + 1) : text;
    const int32_t markerWidth = looks.indent - marker;
    const int32_t beforeText = further ? markerWidth + *further : 0;
    if (!box) {  // whose paragraphs all end where it does
        KeepLineBreaks(room, paragraph, beforeText, looks);
    }
    AddItem(paragraph, std::move(looks), markerWidth, further);
}

}  // namespace OcrExport
