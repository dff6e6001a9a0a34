#pragma once

#include "Synthesis/DocumentWords.h"
#include "Synthesis/FontChoice.h"
#include "Synthesis/SeenLooks.h"

#include <Kavari/OptionEnums.h>
#include <Kavari/PageIds.h>
#include <TextLayout/Paragraph.h>

#include <cmath>
#include <set>
#include <span>

/// What synthesis keeps of the pages when it has let go of them: some kilobytes for each. Lengths are points, counted
/// from the page's upper left corner.
namespace Synthesis {

using TextLayout::EFace;

struct CLineFacts {
    double left = 0;
    double top = 0;
    double right = 0;
    double bottom = 0;
    double baseline = 0;
};

/// What has become of white paper and black ink; the paper of a negative is black.
struct CPageLight {
    Kavari::CBlockColor paper = Kavari::WhiteColor;
    Kavari::CBlockColor ink = Kavari::BlackColor;
    /// That of strokes so thick that no paper shines in. Most are as thick as the usual ones, in pixels.
    Kavari::CBlockColor thickInk = Kavari::BlackColor;
    double usualStroke = 0;
    /// Whether most letters are equally black, so that paler ones were meant to be grey.
    bool isInkEven = false;
    /// Whether also dark grey ones were. Ink that fades passes through all shades between black and that.
    bool tellsDarkGray = false;
};

/// How the letters of a paragraph look. Those of digital pages need not be measured.
struct CLetterFacts {
    int32_t count = 0;
    TextLayout::CLetterHeights heights;
    /// How thick upright strokes are; 0 where nobody has measured it.
    double stroke = 0;
    /// See `TextLayout::CLook::GetStrokeSpread`.
    double strokeSpread = 0;
    int32_t slant = 0;
    /// See `TextLayout::CLook::CountTellingSlant`.
    int32_t tellingSlantCount = 0;
    int32_t hardlySlantedCount = 0;
    /// They are no larger than this, whatever their heights say.
    double largest = HUGE_VAL;
    /// How much larger they seem than they were set.
    double excess = 0;
    /// How wide all their words are, against letters of one point; 0 for none.
    double width = 0;
    /// How wide their longer words are, and would be in letters of one point, with serifs and without.
    double wordWidth = 0;
    std::array<double, 2> unitWidths{};
    VObj::COptional<EFace> face;
    /// How many letters say so.
    int32_t tellingCount = 0;
    /// See `CWordWidths::FindSignsOfLostFeet`; 0 for letters that have feet.
    double signsOfLostFeet = 0;
    /// See `CWordWidths::FindSignsOfBold`; none where words are too few.
    VObj::COptional<double> signsOfBold;
    /// See `TextLayout::CLook::HavePitch`.
    bool havePitch = false;
    CSeenLook seen;
    /// Those that the page's own file names, with their style; 0 and empty for none.
    double fileSize = 0;
    VObj::CUnicodeString fileFont;
    bool isBoldInFile = false;
    bool isItalicInFile = false;
    EScript script = EScript::European;
    /// Most are neither black nor grey, or lighter than what is behind them.
    bool isColored = false;
    /// Some are so and some are not, like a label and what was filled in.
    bool hasTwoInks = false;

    double GetSize(EFace ofFace) const {
        return fileSize != 0 ? fileSize : std::max(std::min(heights.GetSize(ofFace), largest) - excess, 0.0);
    }
    double GetSize() const { return GetSize(face.value_or(EFace::Serif)); }
    /// Whether a network has told their look, and no file has.
    bool AreSeen() const { return fileSize == 0 && seen.letterCount > 0; }
};

struct CParagraphFacts {
    int32_t page = 0;
    /// Indexes into the document's texts and the text's paragraphs.
    int32_t text = 0;
    int32_t index = 0;
    /// Never none.
    VObj::CArray<CLineFacts> lines;
    /// Where the first line begins, behind the marker of an item.
    double textLeft = 0;
    CLetterFacts letters;
    /// The first letters; a U+000A ends each line.
    VObj::CUnicodeString beginning;
    /// The last two.
    std::array<char16_t, 2> ending{};
    /// With a small letter or number above the line.
    bool beginsRaised = false;
    /// Three dots or more that lead to a number.
    bool hasLeader = false;
    /// Dots fill a line up to a number or the next cell.
    bool isDotted = false;
    /// A single line with a gap, as rows of tables have.
    bool isRow = false;
    /// The lines run from right to left; their places are seen in a mirror.
    bool isMirrored = false;
    /// Given by hand; null for none.
    VObj::CGuid style;

    double GetSize() const { return letters.GetSize(); }
    double GetTop() const { return std::ranges::min(lines, {}, &CLineFacts::top).top; }
    double GetBottom() const { return std::ranges::max(lines, {}, &CLineFacts::bottom).bottom; }
    double GetLeft() const { return std::ranges::min(lines, {}, &CLineFacts::left).left; }
    double GetRight() const { return std::ranges::max(lines, {}, &CLineFacts::right).right; }
};

/// What was measured of some paragraphs.
using CMeasures = VObj::CArray<std::pair<double, const CParagraphFacts*>>;
/// The one that so many of a hundred letters don't exceed; 0 and null without any.
inline CMeasures::value_type FindUsual(CMeasures measures, int64_t percent) {
    int64_t left = 0;
    std::ranges::for_each(measures, [&](const auto& each) { left += percent * each.second->letters.count; });
    std::ranges::stable_sort(measures, {}, &CMeasures::value_type::first);
    for (const auto& each : measures) {
        left -= 100 * each.second->letters.count;
        if (left <= 0) {
            return each;
        }
    }
    return {};
}

/// Where a text stands on its page, which says what its paragraphs can be.
enum class ETextPlace {
    Flow,
    /// A cell of a table, or of the table's first row.
    Cell,
    FirstRow,
    /// Lines that run across those of the page.
    Turned,
};
constexpr bool IsInTable(ETextPlace place) {
    return place == ETextPlace::Cell || place == ETextPlace::FirstRow;
}

struct CTextFacts {
    VObj::CGuid id;
    ETextPlace place = ETextPlace::Flow;
    /// Of its block, as its lines are seen.
    double left = 0;
    double width = 0;
    VObj::CEnumSet<Kavari::TAllowedParagraphType> paragraphTypes;
    bool isItalicForbidden = false;
    bool isHyphenationForbidden = false;
    bool isSuperscriptForbidden = false;
    bool isSubscriptForbidden = false;
    /// No word begins in one block and ends in another.
    bool endsWithWord = false;
};

struct CPlaceFacts {
    double left = 0;
    double top = 0;
    double right = 0;
    double bottom = 0;
};

struct CPageFacts {
    Kavari::CPageId id;
    double width = 0;
    double height = 0;
    /// Its tables and pictures.
    VObj::CArray<CPlaceFacts> others;
    /// That of its picture: 0 black and white, 1 grey, 2 colour.
    int32_t colorType = 0;
    CPageLight light;
    /// Whose paragraphs and texts are these of the document.
    std::size_t beginParagraph = 0;
    std::size_t endParagraph = 0;
    std::size_t beginText = 0;
    std::size_t endText = 0;
    /// Points for a pixel. Where the resolution is not known, it is guessed from the size of the letters.
    double scale = 0;
    bool isScaleKnown = true;
    /// Whether the page before it in the document is the one before it here.
    bool followsLast = false;
    /// What its text refers to notes by: small numbers above the lines, and stars and crosses behind words.
    std::set<VObj::CUnicodeString> noteSigns;

    /// Where the last table or picture ends.
    double GetLowestOther() const {
        return others.empty() ? 0 : std::ranges::max(others, {}, &CPlaceFacts::bottom).bottom;
    }
};

struct CDocumentFacts {
    VObj::CArray<CPageFacts> pages;
    VObj::CArray<CTextFacts> texts;
    /// In reading order.
    VObj::CArray<CParagraphFacts> paragraphs;
    /// The fonts of those faces whose letters are much wider or narrower than usual, or null.
    std::array<const COtherFont*, 3> otherFonts{};
    CDocumentWords words;
    /// Whether all pages are scans of receipts, see `AreReceipts`.
    bool areReceipts = false;
    /// Those that somebody has given letters, and those that letters have from earlier runs.
    std::set<VObj::CGuid> stylesByHand;
    std::set<VObj::CGuid> stylesFound;

    std::span<const CParagraphFacts> Of(const CPageFacts& page) const {
        return std::span(paragraphs).subspan(page.beginParagraph, page.endParagraph - page.beginParagraph);
    }
    const CTextFacts& TextOf(const CParagraphFacts& paragraph) const {
        return texts[static_cast<std::size_t>(paragraph.text)];
    }
};

}  // namespace Synthesis
