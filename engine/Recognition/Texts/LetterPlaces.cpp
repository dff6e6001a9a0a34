#include "Recognition/Texts/LetterPlaces.h"

#include "Recognition/Page/Shapes.h"
#include "Text/LineLooks.h"

#include <algorithm>

namespace Recognition {

VObj::CArray<VObj::CRect> FindLetterShapes(PIX* ink, const VObj::CRect& place) {
    const CPix pixels = Cut(ink, place);
    VObj::CArray<VObj::CRect> shapes = pixels != nullptr ? FindShapes(pixels.get()) : VObj::CArray<VObj::CRect>();
    std::erase_if(shapes, [](const VObj::CRect& shape) { return Area(shape) <= 3; });
    std::ranges::sort(shapes);
    VObj::CArray<VObj::CRect> joined;
    for (const VObj::CRect& shape : shapes) {
        const VObj::CRect next = Moved(shape, std::max(place.left, 0), std::max(place.top, 0));
        if (!joined.empty()) {
            VObj::CRect& last = joined.back();
            const int32_t common = std::min(last.right, next.right) - next.left;
            if (common * 2 > std::min(Width(last), Width(next))) {
                last = Joined(last, next);
                continue;
            }
        }
        joined.push_back(next);
    }
    return joined;
}

/// The frame of a word may cut a strip off the letter beside it, and hold the next word, too, as in "100 %".
static void DropOtherWords(CReadWord& word) {
    std::erase_if(word.shapes, [&](const VObj::CRect& shape) {
        const bool isStrip = Width(shape) == 1 && Width(word.rect) > 1 &&
                             (shape.left == word.rect.left || shape.right == word.rect.right);
        return isStrip || (word.nextBegin && word.rect.left < *word.nextBegin && MiddleOf(shape).x > *word.nextBegin);
    });
}

void PlaceLetters(CReadWord& word) {
    word.shapes = FindLetterShapes(word.ink, word.rect);
    DropOtherWords(word);
    if (word.shapes.size() != word.letters.size()) {
        return;
    }
    VObj::CUnicodeString text;
    std::ranges::for_each(word.letters, [&](const CReadLetter& letter) { text += letter.text; });
    const bool runsToLeft = TextLayout::IsMostlyRightToLeft(text);
    for (std::size_t i = 0; i < word.shapes.size(); ++i) {
        word.letters[runsToLeft ? word.shapes.size() - 1 - i : i].found.rect = word.shapes[i];
    }
}

}  // namespace Recognition
