#include "Recognition/Texts/QuotationMarks.h"

#include "Recognition/Texts/LetterPlaces.h"

#include <algorithm>

namespace Recognition {

/// Whether a shape is above the middle of small letters, and no higher than they are.
static bool IsHigh(const CReadWord& word, const VObj::CRect& shape) {
    return IsLonger(word.baseline - shape.bottom, word, 0.4f) && !IsLonger(Height(shape), word, 0.9f);
}

/// Whether a place has just two strokes, which look alike. Those of stars are as wide as high.
static bool HasTwoStrokes(const CReadWord& word, const VObj::CRect& place, bool mayBeStars) {
    const VObj::CArray<VObj::CRect> strokes = FindLetterShapes(word.ink, place);
    if (strokes.size() != 2) {
        return false;
    }
    const auto [low, high] = std::minmax({Height(strokes[0]), Height(strokes[1])});
    const auto [slim, wide] = std::minmax({Width(strokes[0]), Width(strokes[1])});
    return IsLonger(low, word, 0.2f) && (high - low) * 3 <= high && (wide - slim) * 2 <= wide &&
           (mayBeStars ? wide * 4 <= low * 3 : wide <= low + 1) && strokes[1].left - strokes[0].right <= high;
}

/// Makes the letters that a mark was taken for one, if it has two strokes.
static void MakeDouble(CReadWord& word, std::span<CReadLetter> marks, const VObj::CRect& place,
                       VObj::CUnicodeStringView curved) {
    const auto isOther = [](const CReadLetter& letter) { return letter.IsOneOf(u"*/(<\u2264"); };
    const bool isDouble = marks.size() == 1 && marks[0].IsOneOf(u"\"\u201C\u201D");
    if (!marks.empty() && !isDouble && HasTwoStrokes(word, place, std::ranges::any_of(marks, isOther))) {
        const bool isStraight =
            std::ranges::any_of(marks, [](const CReadLetter& letter) { return letter.IsOneOf(u"'\""); });
        marks[0] = MakeSeenLetter(isStraight ? u"\"" : curved, place);
        const auto second = word.letters.begin() + (&marks[0] - word.letters.data()) + 1;
        word.letters.erase(second, second + std::ssize(marks) - 1);
        PlaceLetters(word);
    }
}

static void TellOpeningMark(CReadWord& word) {
    const auto isHigh = [&](const VObj::CRect& shape) { return IsHigh(word, shape); };
    const auto behind = std::ranges::find_if_not(word.shapes, isHigh);
    if (behind == word.shapes.begin() || behind == word.shapes.end()) {
        return;
    }
    const auto end = std::ranges::find_if_not(word.letters, [&](const CReadLetter& letter) {
        return letter.IsOneOf(u"\"'*(<\u2264\u2018\u2019\u201C\u201D") && letter.found.rect.left < behind->left;
    });
    if (end != word.letters.end()) {
        MakeDouble(word, {word.letters.begin(), end}, FrameOf({word.shapes.begin(), behind}), u"\u201C");
    }
}

/// The mark that begins \u201Ea word\u201C in many languages is taken for two commas, which none begins with.
static void TellLowMark(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto first = std::ranges::find_if_not(letters, [](const CReadLetter& letter) { return letter.text == u"("; });
    if (letters.end() - first > 2 && first[0].text == u"," && first[1].text == u"," && first[2].text != u",") {
        *first = MakeSeenLetter(u"\u201E", Joined(first[0].found.rect, first[1].found.rect));
        letters.erase(first + 1);
        PlaceLetters(word);
    }
}

static void TellClosingMark(CReadWord& word) {
    const auto isHigh = [&](const VObj::CRect& shape) { return IsHigh(word, shape); };
    const auto last = std::ranges::find_if(word.shapes.rbegin(), word.shapes.rend(), isHigh);
    const auto before = std::find_if_not(last, word.shapes.rend(), isHigh);
    const auto isLow = [](const CReadLetter& letter) { return letter.IsOneOf(u".,:;"); };
    const auto end = std::find_if_not(word.letters.rbegin(), word.letters.rend(), isLow);
    if (last == word.shapes.rend() || last - word.shapes.rbegin() != end - word.letters.rbegin()) {
        return;
    }
    const VObj::CRect place = FrameOf({before.base(), last.base()});
    const bool isAnyTooMuch = word.letters.size() > word.shapes.size();  // then their places aren't known
    const auto begin = std::find_if_not(end, word.letters.rend(), [&](const CReadLetter& letter) {
        const bool isThere = MiddleOf(letter.found.rect).x >= place.left;
        return letter.text == u"/" ? isThere
                                   : letter.IsOneOf(u"\"'*\u2018\u2019\u201C\u201D") && (isThere || isAnyTooMuch);
    });
    if (begin != word.letters.rend()) {
        MakeDouble(word, {begin.base(), end.base()}, place, u"\u201D");
    }
}

/// Whether a shape is about as wide as high, with one arm at its top, as a star.
static bool IsStar(const CReadWord& word, const VObj::CRect& shape) {
    const VObj::CRect top{shape.left, shape.top, shape.right, shape.top + std::max(Height(shape) / 6, 1)};
    return Width(shape) * 5 < Height(shape) * 6 && Width(shape) * 4 > Height(shape) * 3 &&
           Width(FindInked(word.ink, top)) * 2 < Width(shape);
}

/// The one of "Corporation*" is taken for a mark. Before a word, it mostly is one.
static void TellStars(CReadWord& word) {
    constexpr uint8_t leastQuality = 20;
    for (CReadLetter& letter : std::span(word.letters).subspan(1)) {
        if (letter.IsOneOf(u"\"'\u2018\u2019\u201C\u201D") && letter.MayBe(u"*", leastQuality)) {
            const auto shape = FindShapeOf(word, letter);
            letter.text = shape != word.shapes.end() && IsStar(word, *shape) ? u"*" : letter.text;
        }
    }
}

void TellQuotationMarks(CReadWord& word) {
    TellOpeningMark(word);
    TellLowMark(word);
    TellClosingMark(word);
    TellStars(word);
}

}  // namespace Recognition
