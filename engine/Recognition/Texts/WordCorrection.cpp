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

void CorrectWord(CReadWord& word) {
    PlaceLetters(word);
    AddLostPoint(word);
}

}  // namespace Recognition
