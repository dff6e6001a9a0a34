#include "Recognition/Texts/WordCorrection.h"

#include "Recognition/Texts/LetterPlaces.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

static bool IsFigure(const CReadLetter& letter) {
    return TextLayout::IsDigit(letter.text[0]);
}

/// Whether a mark reaches below the figures beside it.
static bool HasTail(const VObj::CRect& mark, const VObj::CRect& before, const VObj::CRect& behind) {
    return (mark.bottom - std::max(before.bottom, behind.bottom)) * 16 > std::max(Height(before), Height(behind));
}

/// In tables of small numbers, "4.7" is read as "47". In longer ones a third shape may be dirt.
static void AddLostPoint(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    if (letters.size() != 2 || word.shapes.size() != 3 || !IsFigure(letters[0]) || !IsFigure(letters[1])) {
        return;
    }
    const VObj::CRect& point = word.shapes[1];
    const int32_t height = std::max(Height(word.shapes[0]), Height(word.shapes[2]));
    const int32_t base = std::max(word.shapes[0].bottom, word.shapes[2].bottom);
    if ((base - point.top) * 3 < height && (base - point.top) * 10 > height && Width(point) * 10 >= height &&
        Width(point) * 4 <= height) {
        const bool isComma = HasTail(point, word.shapes[0], word.shapes[2]);
        letters.insert(letters.begin() + 1, {isComma ? u"," : u".", {point, SeenConfidence, false}, {}});
    }
}

/// Models take the dash of "2010\u20132020" for a hyphen, though it is as wide as a figure and nearly touches those
/// beside it. One between words they take for the longest. Small commas are taken for points.
static void TellMarks(CReadWord& word, bool isTypewritten) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    if (letters.size() != word.shapes.size()) {
        return;
    }
    if (letters.size() == 1 && letters[0].text == u"\u2014" &&
        static_cast<float>(Width(word.shapes[0])) < 1.4f * word.smallLetterHeight) {
        letters[0].text = u"\u2013";
    }
    for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
        const VObj::CRect& before = word.shapes[i - 1];
        const VObj::CRect& behind = word.shapes[i + 1];
        const int32_t width = Width(word.shapes[i]);
        if (!IsFigure(letters[i - 1])) {
            continue;
        }
        if (letters[i].text == u"-" && !isTypewritten && width * 7 > Height(before) * 4 &&
            (behind.left - before.right) * 5 < width * 8) {
            letters[i].text = u"\u2013";
        } else if (letters[i].text == u"." && IsFigure(letters[i + 1]) && letters[i].MayBe(u",", 50) &&
                   HasTail(word.shapes[i], before, behind)) {
            letters[i].text = u",";
        }
    }
}

void CorrectWord(CReadWord& word, bool isTypewritten) {
    PlaceLetters(word);
    AddLostPoint(word);
    TellMarks(word, isTypewritten);
}

}  // namespace Recognition
