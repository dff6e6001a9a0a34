#include "Recognition/Texts/WordSigns.h"

#include "Recognition/Texts/LetterForms.h"
#include "Recognition/Texts/LostBlanks.h"
#include "Recognition/Texts/SmallShapes.h"

#include <algorithm>

namespace Recognition {

namespace {

constexpr const char16_t* EmptyBox = u"\u2610";
constexpr const char16_t* TickedBox = u"\u2612";

/// Boxes to tick were shown as rings. One may be read as two letters.
void RestoreBoxes(CReadWord& word, const VObj::CArray<CTickBox>& boxes) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    for (const CTickBox& box : boxes) {
        const VObj::CRect place = Widened(box.rect, 2, 2);
        const auto isRing = [&](const CReadLetter& letter) {
            VObj::CRect rest = letter.found.rect;
            if (Common(place, rest).IsEmpty()) {
                return false;
            }
            if (MiddleOf(rest).x < MiddleOf(place).x) {
                rest.right = place.left;
            } else {
                rest.left = place.right;
            }
            const CPix other = Cut(word.ink, rest);
            return other == nullptr || GetBlackShare(other.get()) == 0;
        };
        const auto ring = std::ranges::find_if(letters, isRing);
        if (ring != letters.end()) {
            *ring = {box.isTicked ? TickedBox : EmptyBox, {box.rect, SeenConfidence, false}, {}};
            letters.erase(std::remove_if(ring + 1, letters.end(), isRing), letters.end());
        }
    }
}

/// Dots that lead to a number are read as letters, but no letter is so low.
void RestoreDots(CReadWord& word) {
    constexpr std::ptrdiff_t fewest = 3;
    const auto isDot = [&](const CReadLetter& letter) {
        const VObj::CRect& rect = letter.found.rect;
        return !rect.IsEmpty() && static_cast<float>(Height(rect)) * 2 <= word.smallLetterHeight &&
               (letter.text[0] == u'.' || (letter.text[0] >= u'a' && letter.text[0] <= u'z'));
    };
    if (std::ranges::count_if(word.letters, isDot) >= fewest) {
        for (CReadLetter& letter : word.letters) {
            letter.text = isDot(letter) ? VObj::CUnicodeString(u".") : letter.text;
        }
    }
}

/// Minus signs are taken for hyphens, but they are nearly as wide as a digit is high. A dash with a blank behind it, as
/// in "4 \u2013 11", is none.
void RestoreMinus(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const VObj::CArray<VObj::CRect>& shapes = word.shapes;
    constexpr VObj::CUnicodeStringView dashes = u"-\u2013\u2014";
    if (letters.size() > 1 && shapes.size() >= letters.size() && letters[0].IsOneOf(dashes) &&
        BeginsAmount(letters[1].text[0]) && Width(shapes[0]) * 2 > Height(shapes[1])) {
        letters[0].text = IsBlankLost(word, 1) ? u"\u2013" : u"\u2212";
    }
}

/// The sign of "3 \u00D7 4" is taken for an "x", or for another sign where it is read together with a figure. But it is
/// as wide as high, and stands neither on the line nor, as a star does, above the middle of small letters.
void RestoreTimes(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto isHigh = [&](const VObj::CRect& rect) {
        return (word.baseline - rect.bottom) * 6 >= Height(rect) &&
               static_cast<float>(word.baseline - rect.bottom) < 0.5f * word.smallLetterHeight &&
               std::abs(Width(rect) - Height(rect)) * 5 <= Height(rect);
    };
    for (std::size_t i = 0; i < letters.size(); ++i) {
        const bool isBesideFigure = (i > 0 && TextLayout::IsDigit(letters[i - 1].text[0])) ||
                                    (i + 1 < letters.size() && TextLayout::IsDigit(letters[i + 1].text[0]));
        if ((isBesideFigure ? letters[i].IsOneOf(u"x*\u00AB\u00BB") : letters.size() == 1 && letters[i].text == u"x") &&
            (isBesideFigure || !word.isAlone) && isHigh(letters[i].found.rect)) {
            letters[i].text = u"\u00D7";
        }
    }
}

/// Dashes around the number of a page are neither lines below letters nor minus signs.
void RestoreDashes(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    constexpr VObj::CUnicodeStringView dashes = u"-_~\u2212\u2013\u2014";
    const VObj::CRect& figure = letters[letters.size() / 2].found.rect;
    const auto isDash = [&](const CReadLetter& letter) {
        return letter.IsOneOf(dashes) && IsDashBeside(letter.found.rect, figure);
    };
    if (letters.size() > 2 && isDash(letters.front()) && isDash(letters.back())) {
        const bool isWide = Width(letters.front().found.rect) * 2 > Height(figure);
        letters.front().text = letters.back().text = isWide ? u"\u2013" : u"-";
    }
}

/// A small ring at the beginning of a line stands before an item of a list.
void RestoreRing(CReadWord& word) {
    if (!word.lastEnd && word.letters.size() == 1 && !IsBox(word.letters[0]) &&
        IsRing(word.shapes[0], Cut(word.ink, word.shapes[0]).get(), word.smallLetterHeight, word.baseline)) {
        word.letters[0].text = u"\u25E6";
    }
}

/// The point between two words, as in "tea \u00B7 cake", is taken for other small signs. But only it is about as wide
/// as high, and stands in the middle of small letters.
void RestorePointBetween(CReadWord& word) {
    const VObj::CRect& point = word.shapes[0];
    const auto above = static_cast<float>(word.baseline - point.bottom);
    const auto isNear = [&](int32_t gap) { return static_cast<float>(gap) < 2 * word.smallLetterHeight; };
    if (word.letters.size() == 1 && word.lastEnd && word.nextBegin && isNear(point.left - *word.lastEnd) &&
        isNear(*word.nextBegin - point.right) && TextLayout::IsMark(word.letters[0].text[0]) &&
        Width(point) <= 2 * Height(point) && Height(point) <= 2 * Width(point) &&
        static_cast<float>(std::max(Width(point), Height(point))) < 0.4f * word.smallLetterHeight &&
        above > 0.25f * word.smallLetterHeight && above < 0.8f * word.smallLetterHeight) {
        word.letters[0].text = u"\u00B7";
    }
}

}  // namespace

void RestoreSigns(CReadWord& word, const VObj::CArray<CTickBox>& boxes) {
    RestoreMinus(word);
    RestoreBoxes(word, boxes);
    RestoreDots(word);
    if (word.arePlaced) {
        RestoreTimes(word);
        RestoreDashes(word);
        RestoreRing(word);
        RestorePointBetween(word);
    }
}

bool IsBox(const CReadLetter& letter) {
    return letter.text == EmptyBox || letter.text == TickedBox;
}

}  // namespace Recognition
