#include "Recognition/Texts/WordCorrection.h"

#include "Recognition/Texts/LetterPlaces.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

/// In tables of small numbers, "4.7" is read as "47". In longer ones a third shape may be dirt.
static void AddLostPoint(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    if (letters.size() != 2 || word.shapes.size() != 3 || !TextLayout::IsDigit(letters[0].text[0]) ||
        !TextLayout::IsDigit(letters[1].text[0])) {
        return;
    }
    const VObj::CRect& point = word.shapes[1];
    const int32_t height = std::max(Height(word.shapes[0]), Height(word.shapes[2]));
    const int32_t base = std::max(word.shapes[0].bottom, word.shapes[2].bottom);
    if ((base - point.top) * 3 < height && (base - point.top) * 10 > height && Width(point) * 10 >= height &&
        Width(point) * 4 <= height) {
        const bool isComma = (point.bottom - base) * 16 > height;
        letters.insert(letters.begin() + 1, {isComma ? u"," : u".", {point, SeenConfidence, false}, {}});
    }
}

/// The engine's models take the dash of "2010\u20132020" for a hyphen, and one between words for the longest. It is as
/// wide as a figure, and nearly touches those beside it.
static void TellDashes(CReadWord& word) {
    VObj::CArray<CReadLetter>& letters = word.letters;
    if (letters.size() != word.shapes.size()) {
        return;
    }
    for (std::size_t i = 0; i < letters.size(); ++i) {
        const auto length = static_cast<float>(Width(word.shapes[i]));
        const bool isInRange = letters[i].text == u"-" && i > 0 && i + 1 < letters.size() &&
                               TextLayout::IsDigit(letters[i - 1].text[0]) &&
                               length > 0.58f * static_cast<float>(Height(word.shapes[i - 1])) &&
                               static_cast<float>(word.shapes[i + 1].left - word.shapes[i - 1].right) < 1.6f * length;
        if (isInRange || (letters[i].text == u"\u2014" && length < 1.4f * word.smallLetterHeight)) {
            letters[i].text = u"\u2013";
        }
    }
}

void CorrectWord(CReadWord& word, bool isTypewritten) {
    PlaceLetters(word);
    AddLostPoint(word);
    if (!isTypewritten) {
        TellDashes(word);
    }
}

}  // namespace Recognition
