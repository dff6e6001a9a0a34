#include "OcrExport/Word/WordWriter.h"

#include <cmath>

/// How word processors get a block that stands in a column: below the one before it, in a box or beside a picture.
namespace OcrExport {

using VObj::CRect;

/// Whether a single line has enough of it for letters of any font. `width` is what it takes in its own. One at the
/// right edge never fills its column, so its letters needn't tell how wide those of the page are.
static bool HasRoomBehind(const CPage& page, const CParagraph& paragraph, const CBand::CColumn& column, int32_t width) {
    const CRect& line = paragraph.lines.front().rect;
    const int32_t room =
        page.ToTwips(column.right - column.left) - FindIndent(page, paragraph, column.left, column.right);
    const bool isShort = paragraph.format.alignment == TextLayout::EAlignment::Right ||
                         4 * page.ToTwips(line.right - line.left) < 3 * room;
    return paragraph.lines.size() == 1 && isShort && width < room;
}

/// Whether its words may become wider without making the line longer: a tab stands between some of them.
static bool HasGap(const CPage& page, const CParagraph& paragraph) {
    const VObj::CArray<CWord>& words = paragraph.lines.front().words;
    return CanHaveGaps(paragraph) && std::ranges::adjacent_find(words, [&](const CWord& before, const CWord& word) {
                                         return AreFarApart(page, paragraph, before, word);
                                     }) != words.end();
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
    CBox made;
    made.ground = block.ground;
    made.frame.stroke = block.hasLines ? FindFrameStroke(page, block.frame) : CStroke{5, block.ground};
    CRect frame = page.ToTwips(block.frame);
    constexpr int32_t thick = 30;
    if (const int32_t width = made.frame.stroke.GetWholeWidth(); width > thick) {  // others take hardly any room
        frame = {frame.left + width, frame.top + width, frame.right - width, frame.bottom - width};
    }
    const CRect columnEdges = page.ToTwips({column.left, 0, column.right, 0});
    // Letters of another font may be wider, and a single line stays one: rather the box becomes wider, too.
    const auto getSpare = [](const CRect& rect) { return (rect.right - rect.left) / 12; };
    CRect text;
    int32_t right = frame.right;
    for (const CParagraph& paragraph : block.paragraphs) {
        const CRect rect = page.ToTwips(Measure(page, paragraph).rect);
        Unite(text, rect);
        const bool isWidened = paragraph.lines.size() == 1 && !HasGap(page, paragraph);
        right = isWidened ? std::max(right, rect.right + getSpare(rect)) : right;
    }
    const auto limit = [](int32_t distance) { return std::clamp(distance, 0, CFrame::MostDistance); };
    CRect& distances = made.frame.distances;
    if (!block.paragraphs.empty()) {
        const CMeasures last = Measure(page, block.paragraphs.back());
        const auto lineCount = static_cast<int32_t>(block.paragraphs.back().lines.size());
        distances = {limit(text.left - frame.left), std::max(GetTextTop(page, block) - frame.top, 0), 0,
                     std::max(frame.bottom - last.top - lineCount * last.lineDistance, 0)};
        distances.right = std::min(distances.left, limit(frame.right - text.right - getSpare(text)));
        // Short words have room beside them, or those of a wider font would break.
        const int32_t above = limit(distances.top);
        if (distances.right > above && AreCentred(page, block)) {
            made.isCentred = true;
            distances.left = distances.right =
                std::max({above, columnEdges.left - frame.left, frame.right - columnEdges.right});
        }
    }
    made.indent = std::max(frame.left + distances.left - columnEdges.left, 0);
    made.endIndent = std::max(columnEdges.right - (made.isCentred ? frame.right : right) + distances.right, 0);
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
    CRect& distances = box->frame.distances;
    // Some programs repeat the room above the lower line below each paragraph, so it is an empty one. So is more room
    // than any program keeps.
    const int32_t roomBelow =
        block.paragraphs.size() > 1 || distances.bottom > CFrame::MostDistance ? std::exchange(distances.bottom, 0) : 0;
    if (const CRect frame = page.ToTwips(block.frame);
        block.paragraphs.empty() || distances.top > CFrame::MostDistance) {
        AddGap(frame.top, bottom);
        addRoom(block.paragraphs.empty() ? frame.bottom - frame.top : std::exchange(distances.top, 0));
    }
    constexpr int32_t point = 20;  // some files tell these distances in whole ones
    distances.top -= distances.top % point;
    distances.bottom -= distances.bottom % point;
    bottom += box->frame.stroke.GetWholeWidth() + distances.top;
    for (const CParagraph& paragraph : block.paragraphs) {
        AddColumnParagraph(page, Condense(page, paragraph), column, bottom);
    }
    if (roomBelow > 0) {
        addRoom(roomBelow);
    }
    bottom += distances.bottom + box->frame.stroke.GetWholeWidth();
    box = std::nullopt;
}

static bool IsBelowHeading(const CBlock& block, const CBand::CColumn& column) {
    const auto place = std::ranges::find(column.blocks, &block);
    return place != column.blocks.begin() && !place[-1]->paragraphs.empty() &&
           place[-1]->paragraphs.back().role == TextLayout::EStyleRole::Heading;
}

/// Whether a picture behind a text that ends there is so low that it could come onto a page of its own.
static bool IsAtEnd(const CPage& page, const CBlock& block, int32_t textBottom) {
    constexpr int32_t usualMargin = 360;
    const CRect rect = page.ToTwips(block.rect);
    return block.content == EContent::Picture &&
           std::max(rect.top, textBottom) + rect.bottom - rect.top > page.paper.height - usualMargin;
}

/// Whether a table stands beside a picture, which would push it down in its column.
static bool HasTableBeside(const CBlock& picture, const CBand::CColumn& column) {
    return picture.content == EContent::Picture && std::ranges::any_of(column.blocks, [&](const CBlock* other) {
               const int32_t common =
                   std::min(other->rect.bottom, picture.rect.bottom) - std::max(other->rect.top, picture.rect.top);
               return other->content == EContent::Table && 2 * common > picture.rect.bottom - picture.rect.top &&
                      (other->rect.right <= picture.rect.left || other->rect.left >= picture.rect.right);
           });
}

/// `bottom` is where the last line ended, and then where this block does. What was set too low makes the next distance
/// shorter, so that a page stays one.
void CWordWriter::AddColumnBlock(const CPage& page, const CBlock& block, const CBand::CColumn& column,
                                 int32_t& bottom) {
    if (block.content == EContent::Text && !block.frame.IsEmpty()) {
        AddBoxedText(page, block, column, bottom);
        return;
    }
    const CBand::CColumn beside = FindRoomBesidePictures(block, column);
    for (const CParagraph& own : block.paragraphs) {
        KeepGap(page, own, bottom);
        CParagraph paragraph = own.isCut || (HasRoomBehind(page, own, column, fitter.FindWidth(own)) &&
                                             fitter.FindScaleBeforeGaps(page, own) == 1)
                                   ? Scale(own, fitter.FindUsualScale(own))
                                   : Condense(page, own);
        const CRect first = own.lines.front().rect;
        const bool isBeside = first.left >= beside.left && first.right <= beside.right;
        for (CLine& line : paragraph.lines) {
            line.rect.left = isBeside ? std::max(line.rect.left, beside.left) : line.rect.left;
        }
        AddColumnParagraph(page, std::move(paragraph), isBeside ? beside : column, bottom);
    }
    const bool reachesOut = ReachesOut(page, block);
    const int32_t left = page.ToTwips(block.rect.left - column.left);
    const int32_t right = page.ToTwips(column.right - block.rect.right);
    CPosition position{std::nullopt, reachesOut ? left : std::max(left, 0),
                       reachesOut && block.content == EContent::Separator ? right : std::max(right, 0)};
    const bool isInText = HasTextBeside(block, column);
    if (isInText || HasTableBeside(block, column) || IsAtEnd(page, block, bottom)) {
        position.place = page.ToTwips(block.rect);
        position.isInText = isInText;  // or it would push what holds it onto the next page
        position.fromText = position.place->top - bottom;
        AddNonText(page, block, 0, position);
    } else if (block.content != EContent::Text && !block.IsUprightLine()) {
        const int32_t top = page.ToTwips(block.rect.top);
        // A bar near the foot of the paper, or texts side by side there, far below all others, stay on their page when
        // these become longer.
        constexpr int32_t most = 400;
        const bool isFoot = &block == column.blocks.back() && page.ToTwips(page.size.height - block.rect.bottom) < most;
        const bool areTexts = block.content == EContent::Table && !block.hasLines;
        const int32_t spare = areTexts ? (top - bottom) / 2 : IsBarAcross(page, block) ? (top - bottom) / 4 : 0;
        for (const CBlock* const other : column.blocks) {  // some programs end a blank line with the picture beside it
            const CRect place = page.ToTwips(other->rect);
            if (other->content == EContent::Picture && place.top < bottom && place.bottom < top) {
                AddGap(place.bottom, bottom);
            }
        }
        AddGap(top - (isFoot ? std::clamp(spare, 0, most) : 0), bottom, IsBelowHeading(block, column));
        AddNonText(page, block, reachesOut ? 0 : textWidth, position);
        bottom += page.ToTwips(block.rect.bottom - block.rect.top) + FindGrowth(page, block);
    }
}

}  // namespace OcrExport
