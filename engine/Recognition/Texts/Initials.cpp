/*
 * Finds large initials by their size and by the smaller letters around them, and has each read by
 * itself. A shape must first pass the cheap tests of size, then have several lines at its right
 * and one below, before the reader is called. The letter found behind it is kept, as it later ties
 * the initial to a word and gives it a usual height.
 */
#include "Recognition/Texts/Initials.h"

#include "Recognition/Page/Shapes.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

VObj::COptional<VObj::CRect> FindLetterBehind(const VObj::CRect& initial, const VObj::CArray<VObj::CRect>& shapes) {
    const int32_t height = Height(initial);
    VObj::CRect upper;
    VObj::CRect lower;
    bool isAtEdge = false;
    for (const VObj::CRect& letter : shapes) {
        // For an initial 100 high, letters of 9 to 50 count, so the initial itself, which is among
        // the shapes, drops out.
        if (Height(letter) * 2 > height || Height(letter) * 12 < height) {  // as the dots of letters
            continue;
        }
        const bool isBeside = letter.top < initial.bottom && letter.bottom > initial.top;
        isAtEdge |= letter.top >= initial.bottom && letter.top < initial.bottom + height / 2 &&
                    letter.left < MiddleOf(initial).x && letter.right > initial.left;
        // The letter may reach a little under the initial's right side, as beside a slanting one.
        if (isBeside && letter.left > initial.right - height / 8 && letter.left < initial.right + height / 2) {
            upper = upper.IsEmpty() || letter.bottom < upper.bottom ? letter : upper;
            lower = lower.IsEmpty() || letter.top > lower.top ? letter : lower;
        }
    }
    // With no letter beside it both frames are empty, and 0 > 0 fails.
    return isAtEdge && lower.top > upper.bottom ? VObj::COptional(upper) : std::nullopt;
}

VObj::CArray<CInitial> FindInitials(PIX* page, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution,
                                    const CReadInitial& read) {
    constexpr int32_t least = 2;  // times the height of others
    constexpr int32_t most = 8;
    const int32_t usual = MeasureUsualLetters(shapes, LeastLetterHeight(resolution));
    VObj::CArray<CInitial> initials;
    for (const VObj::CRect& letter : shapes) {
        const bool isLine = 12 * Width(letter) < Height(letter);
        // Where usual letters are 20 high, heights of 41 to 160 pass; were it 0, none would.
        if (Height(letter) <= least * usual || Height(letter) > most * usual || Width(letter) > 2 * Height(letter) ||
            isLine) {
            continue;
        }
        const VObj::COptional<VObj::CRect> next = FindLetterBehind(letter, shapes);
        const VObj::CUnicodeString text = next ? read(Cut(page, letter).get()) : VObj::CUnicodeString();
        if (text.size() == 1 && TextLayout::IsLetter(text[0]) && !TextLayout::IsSmallLetter(text[0])) {
            initials.push_back({letter, text[0], *next});
        }
    }
    return initials;
}

const CInitial* FindInitialBefore(const VObj::CRect& word, const VObj::CArray<CInitial>& initials) {
    const auto found =
        std::ranges::find_if(initials, [&](const CInitial& initial) { return CoversMost(word, initial.next); });
    // Points into the array, so it holds only while that is unchanged.
    return found != initials.end() ? &*found : nullptr;
}

CReadLetter GetLetter(const CInitial& initial) {
    return MakeSeenLetter({&initial.letter, 1},
                          {initial.rect.left, initial.next.top, initial.rect.right, initial.next.bottom});
}

}  // namespace Recognition
