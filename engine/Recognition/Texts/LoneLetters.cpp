/*
 * Corrects letters that stand alone in a cell by the height of a line beside them. TellLoneLetters
 * first measures the lines of all cells, from the top of capitals to the baseline, and skips those
 * that are too short or uneven. For each lone letter it then takes the nearest measured line at
 * the same height on the page; GetStand compares their edges, and GetLetter chooses the letter
 * that fits, which replaces the old one in place.
 */
#include "Recognition/Texts/LoneLetters.h"

#include "Recognition/Page/Pix.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

namespace {

/// Between the top of its capitals and what they stand on.
using CLineHeights = VObj::CInterval;

/// Nothing for a line that doesn't tell, as one with small figures of a formula.
VObj::COptional<CLineHeights> MeasureLine(const TextLayout::CRecognizedText& text,
                                          const TextLayout::CRecognizedLine& line) {
    constexpr VObj::CUnicodeStringView small = u"aceimnorsuvwxz";
    constexpr VObj::CUnicodeStringView tall = u"bdfhklABCDEFGHIKLMNOPRSTUVWXYZ";
    // With two, a lone letter can't be measured, and so can't become its own neighbour.
    constexpr std::size_t fewest = 2;
    VObj::CArray<int32_t> tops;
    VObj::CArray<int32_t> bottoms;
    for (auto i = static_cast<std::size_t>(line.begin); i < static_cast<std::size_t>(line.end); ++i) {
        const bool isTall = TextLayout::IsDigit(text.text[i]) || tall.find(text.text[i]) != tall.npos;
        if (isTall) {
            tops.push_back(text.chars[i].rect.top);
        }
        // Letters that reach below the line, as "g" and "p", are in neither list: their bottoms
        // would shift the baseline.
        if (isTall || small.find(text.text[i]) != small.npos) {
            bottoms.push_back(text.chars[i].rect.bottom);
        }
    }
    if (tops.empty() || bottoms.size() < fewest) {
        return std::nullopt;
    }
    const CLineHeights heights{TextLayout::MedianOf(tops), TextLayout::MedianOf(bottoms)};
    const auto isUneven = [&](int32_t bottom) {
        // One bottom that is off by more than a sixth of the height spoils the line: at a height
        // of 24, 5 is too much, and 4 isn't.
        return std::abs(bottom - heights.end) * 6 > heights.end - heights.begin;
    };
    return std::ranges::any_of(bottoms, isUneven) ? std::nullopt : VObj::COptional<CLineHeights>(heights);
}

/// How a letter stands in its line, so far as its neighbour tells.
enum class EStand { Unknown, High, Small, Low };

// Distances grow downwards, in parts of the line's height. With capitals from 100 to 124, a letter
// from 107 to 131 is Low, one from 107 to 124 Small, and one from 101 to 124 High. One from 103 to
// 124 lies between the last two and stays Unknown.
EStand GetStand(const VObj::CRect& letter, const CLineHeights& line) {
    const int32_t height = line.end - line.begin;
    const int32_t above = letter.top - line.begin;
    const int32_t below = letter.bottom - line.end;
    const auto isNear = [=](int32_t distance) { return std::abs(distance) * 12 <= height; };
    if (above * 7 > height && below * 7 > height && below * 2 < height) {
        return EStand::Low;
    }
    return !isNear(below)                                 ? EStand::Unknown
           : isNear(above)                                ? EStand::High
           : above * 5 > height && above * 5 < 2 * height ? EStand::Small
                                                          : EStand::Unknown;
}

/// What a letter or figure is that stands so; itself where it isn't taken for another.
char16_t GetLetter(char16_t found, EStand stand) {
    constexpr VObj::CUnicodeStringView equallyShaped = u"cosuvwz";  // an "X" may be a tick
    const char16_t small = TextLayout::ToSmallLetter(found);
    if (stand == EStand::Low) {
        return found == u'8' || found == u'9' ? u'g' : found == u'P' ? u'p' : found;
    }
    // It works both ways, as the letter is looked up by its small form: a Small "S" becomes "s",
    // and a High "s" becomes "S".
    return equallyShaped.find(small) == equallyShaped.npos ? found
           : stand == EStand::Small                        ? small
           : stand == EStand::High                         ? TextLayout::ToCapital(small)
                                                           : found;
}

}  // namespace

void TellLoneLetters(std::span<TextLayout::CRecognizedText* const> cells) {
    struct CLine {
        VObj::CRect rect;
        CLineHeights heights;
    };
    VObj::CArray<CLine> lines;
    for (const TextLayout::CRecognizedText* const cell : cells) {
        for (const TextLayout::CRecognizedLine& line : cell->lines) {
            if (const VObj::COptional<CLineHeights> heights = MeasureLine(*cell, line)) {
                lines.push_back({line.rect, *heights});
            }
        }
    }
    for (TextLayout::CRecognizedText* const cell : cells) {
        for (const TextLayout::CRecognizedLine& line : cell->lines) {
            if (line.end - line.begin != 1) {
                continue;
            }
            const auto position = static_cast<std::size_t>(line.begin);
            const VObj::CRect& letter = cell->chars[position].rect;
            const auto getDistance = [&](const CLine& other) {
                const int32_t middle = MiddleOf(letter).y;
                const bool isBeside = middle > other.heights.begin && middle < other.heights.end;
                // The gap to the left or right, whichever side the line is on: from a letter at
                // 200 to 210, a line that ends at 150 is 50 away. Lines above or below the letter
                // are put out of reach.
                return isBeside ? std::max(letter.left - other.rect.right, other.rect.left - letter.right) : INT32_MAX;
            };
            const auto nearest = std::ranges::min_element(lines, {}, getDistance);
            // If no line is beside the letter, the first one is found all the same, with
            // INT32_MAX; its heights mustn't be used.
            if (nearest != lines.end() && getDistance(*nearest) < INT32_MAX) {
                char16_t& found = cell->text[position];
                found = GetLetter(found, GetStand(letter, nearest->heights));
            }
        }
    }
}

}  // namespace Recognition
