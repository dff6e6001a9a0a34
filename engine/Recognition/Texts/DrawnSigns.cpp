/*
 * Puts signs and pictures that were drawn into the text of a block, as words or lines of their
 * own. FindSign decides whether what was read in a place is a sign at all. InsertSign looks for
 * the line and the word to put it before, and leaves the work to InsertWord; InsertPicture falls
 * back on InsertLine where no line is at that height. Text, characters and fonts have one entry
 * per unit and must grow together, and the ranges of words and lines behind the new place must
 * move by the same length.
 */
#include "Recognition/Texts/DrawnSigns.h"

#include "Recognition/Page/Shapes.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

using TextLayout::CRecognizedChar;
using TextLayout::CRecognizedLine;
using TextLayout::CRecognizedWord;

void InsertWord(std::size_t line, int32_t position, VObj::CUnicodeStringView letters, const VObj::CRect& rect,
                AuxInfo::CPdfBlockText& block) {
    TextLayout::CRecognizedText& text = block.text;
    CRecognizedLine& own = text.lines[line];
    const bool isLast = position == own.end;
    // With the blank that parts it from its neighbour: before it at the line's end, otherwise
    // behind it.
    const auto length = static_cast<int32_t>(letters.size()) + 1;
    // Words are in the order of their beginnings. At a line's end this is the first word of a
    // later line, or none, so the language comes from the word before.
    const auto next = std::ranges::lower_bound(text.words, position, {}, &CRecognizedWord::begin);
    const int32_t language = isLast ? std::prev(next)->language : next->language;
    const auto at = static_cast<std::size_t>(position);
    constexpr uint8_t certain = 100;
    VObj::CArray<CRecognizedChar> chars(letters.size(), {rect, certain, false});
    // The blank gets an entry without a frame, as it has no ink.
    chars.insert(isLast ? chars.begin() : chars.end(), CRecognizedChar());
    text.text.insert(at, isLast ? u" " + VObj::CUnicodeString(letters) : VObj::CUnicodeString(letters) + u" ");
    text.chars.insert(text.chars.begin() + position, chars.begin(), chars.end());
    block.fonts.insert(block.fonts.begin() + position, chars.size(), block.fonts[isLast ? at - 1 : at]);
    // Before the new word is put in: inserting makes this iterator invalid, and the new word would
    // be moved with the others.
    std::for_each(next, text.words.end(), [=](CRecognizedWord& each) {
        each.begin += length;
        each.end += length;
    });
    const int32_t begin = isLast ? position + 1 : position;
    text.words.insert(next, {begin, begin + length - 1, language});
    own.rect = Joined(own.rect, rect);
    own.end += length;
    // The line itself has grown at its end; those behind it move as a whole.
    std::for_each(text.lines.begin() + static_cast<std::ptrdiff_t>(line) + 1, text.lines.end(),
                  [=](CRecognizedLine& each) {
                      each.begin += length;
                      each.end += length;
                  });
}

VObj::CUnicodeString FindSign(const TextLayout::CRecognizedText& read, const VObj::CRect& place) {
    constexpr VObj::CUnicodeStringView signs =
        u"\u20B9\u20AC\u00A3\u00A5\u2264\u2265\u00B1\u00D7\u00F7\u2260\u2248\u00B5\u00BD\u00BC\u00BE\u00A9\u00AE\u2122";
    constexpr VObj::CUnicodeStringView brackets = u"()[]";
    VObj::CUnicodeString found;
    std::ptrdiff_t count = 0;
    for (std::size_t i = 0; i < read.text.size(); ++i) {
        const VObj::CPoint middle = MiddleOf(read.chars[i].rect);
        // A character belongs to the place if its middle does, so neighbours whose frames reach in
        // a little don't count.
        if (read.chars[i].rect.IsEmpty() || middle.x < place.left || middle.x >= place.right || middle.y < place.top ||
            middle.y >= place.bottom) {
            continue;
        }
        found += read.text[i];
        count += signs.find(read.text[i]) != signs.npos ? 1 : 0;
        if (signs.find(read.text[i]) == signs.npos && brackets.find(read.text[i]) == brackets.npos) {
            return {};
        }
    }
    return count == 1 ? found : VObj::CUnicodeString();
}

void InsertSign(VObj::CUnicodeStringView sign, const VObj::CRect& rect, AuxInfo::CPdfBlockText& block) {
    const TextLayout::CRecognizedText& text = block.text;
    const int32_t y = MiddleOf(rect).y;
    const auto line = std::ranges::find_if(text.lines, [=](const CRecognizedLine& each) {
        // Empty lines are passed over, since InsertWord needs a unit and a word beside the new
        // one.
        return each.end > each.begin && each.rect.top <= y && y < each.rect.bottom;
    });
    // Without a line at that height the sign is dropped.
    if (line == text.lines.end()) {
        return;
    }
    // The first word of this line that begins to the right of the sign's middle. If there is none,
    // the sign goes to the line's end.
    const auto next = std::ranges::find_if(text.words, [&](const CRecognizedWord& word) {
        return word.begin >= line->begin && word.end <= line->end &&
               text.chars[static_cast<std::size_t>(word.begin)].rect.left > MiddleOf(rect).x;
    });
    InsertWord(static_cast<std::size_t>(line - text.lines.begin()), next != text.words.end() ? next->begin : line->end,
               sign, rect, block);
}

/// Above those that stand lower.
static void InsertLine(VObj::CUnicodeStringView letters, const VObj::CRect& rect, AuxInfo::CPdfBlockText& block) {
    TextLayout::CRecognizedText& text = block.text;
    const auto isLower = [&](const CRecognizedLine& line) { return MiddleOf(line.rect).y > MiddleOf(rect).y; };
    const auto next = std::ranges::find_if(text.lines, isLower);
    const bool isLast = next == text.lines.end();
    // Behind the last line, one unit is left for the line's end that has to come first: in a text
    // of 5 units the new line begins at 6, but the insertion is at 5.
    const int32_t begin = isLast ? text.GetLength() + 1 : next->begin;
    const auto length = static_cast<int32_t>(letters.size()) + 1;
    const auto word = std::ranges::lower_bound(text.words, begin, {}, &CRecognizedWord::begin);
    constexpr uint8_t certain = 100;
    VObj::CArray<CRecognizedChar> chars(letters.size(), {rect, certain, false});
    chars.insert(isLast ? chars.begin() : chars.end(), CRecognizedChar());
    const int32_t at = isLast ? begin - 1 : begin;  // of the line's end
    text.text.insert(static_cast<std::size_t>(at),
                     isLast ? u"\n" + VObj::CUnicodeString(letters) : VObj::CUnicodeString(letters) + u"\n");
    text.chars.insert(text.chars.begin() + at, chars.begin(), chars.end());
    block.fonts.insert(block.fonts.begin() + at, chars.size(), block.fonts[isLast ? at - 1 : at]);
    const auto move = [=](auto& each) {
        each.begin += length;
        each.end += length;
    };
    // Words and lines are moved while the iterators still hold, and before the new ones join them.
    std::for_each(word, text.words.end(), move);
    std::for_each(next, text.lines.end(), move);
    text.words.insert(word, {begin, begin + length - 1, text.words.front().language});
    text.lines.insert(next, {begin, begin + length - 1, rect});
}

void InsertPicture(const VObj::CRect& rect, AuxInfo::CPdfBlockText& block) {
    const VObj::CUnicodeStringView picture(&TextLayout::SmallPicture, 1);
    const int32_t y = MiddleOf(rect).y;
    const auto holds = [=](const CRecognizedLine& line) { return line.rect.top <= y && y < line.rect.bottom; };
    // Asked beforehand, because InsertSign would drop a picture that stands between lines.
    if (std::ranges::any_of(block.text.lines, holds)) {
        InsertSign(picture, rect, block);
    } else {
        InsertLine(picture, rect, block);
    }
}

}  // namespace Recognition
