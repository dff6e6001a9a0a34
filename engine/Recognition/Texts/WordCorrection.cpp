#include "Recognition/Texts/WordCorrection.h"

#include "Recognition/Texts/LetterPlaces.h"
#include "Recognition/Texts/WordLook.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

/// Beside a bullet the engine may see a letter that isn't there.
static void DropLetterOfBullet(CReadWord& word) {
    if (word.letters.size() == 2 && word.shapes.size() == 1 && IsBullet(word.look)) {
        word.letters.pop_back();
    }
}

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

/// An "I" without serifs is taken for a bar, and so is an "l". But bars reach far below the line.
static void RestoreBars(CReadWord& word) {
    char16_t last = 0;
    for (CReadLetter& letter : word.letters) {
        const VObj::CRect& rect = letter.found.rect;
        if (letter.text == u"|" && (rect.bottom - word.baseline) * 8 < Height(rect)) {
            letter.text = TextLayout::IsSmallLetter(last) ? u"l" : u"I";
        }
        last = letter.text.back();
    }
}

void CorrectWord(CReadWord& word) {
    PlaceLetters(word);
    DropLetterOfBullet(word);
    AddLostPoint(word);
    RestoreBars(word);
}

}  // namespace Recognition
