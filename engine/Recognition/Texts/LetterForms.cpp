#include "Recognition/Texts/LetterForms.h"

#include <algorithm>

namespace Recognition {

namespace {

/// The columns between which some rows of a letter are black; the rows are given in hundredths of its height.
struct CExtent {
    int32_t left = INT32_MAX;
    int32_t right = -1;
};
CExtent GetExtent(PIX* letter, int32_t top, int32_t bottom) {
    CExtent extent;
    const l_int32 width = pixGetWidth(letter);
    const l_int32 height = pixGetHeight(letter);
    for (l_int32 y = height * top / 100; y < height * bottom / 100; ++y) {
        const l_uint32* const row = GetRow(letter, y);
        for (l_int32 x = 0; x < width; ++x) {
            if (GET_DATA_BIT(row, x) != 0) {
                extent = {std::min(extent.left, x), std::max(extent.right, x)};
            }
        }
    }
    return extent;
}

/// A stem with a flag at its upper left only.
bool IsOne(PIX* letter) {
    const CExtent stem = GetExtent(letter, 50, 75);
    const CExtent top = GetExtent(letter, 0, 45);
    const int32_t width = stem.right - stem.left + 1;
    return width > 0 && width * 3 < pixGetHeight(letter) && (stem.left - top.left) * 2 >= std::max(width, 4) &&
           (top.right - stem.right) * 4 <= std::max(width, 4);
}

/// Below its middle, a "2" turns to the left and a "3" to the right.
bool IsThree(PIX* letter) {
    const CExtent lower = GetExtent(letter, 55, 75);
    return lower.left + lower.right > pixGetWidth(letter);
}

/// It has one hole, in its middle, where other letters have a stroke.
bool IsSectionSign(PIX* letter) {
    l_uint32 middle = 0;
    pixGetPixel(letter, pixGetWidth(letter) / 2, pixGetHeight(letter) / 2, &middle);
    return middle == 0 && CountHoles(letter) == 1;
}

}  // namespace

int32_t CountHoles(PIX* letter) {
    const CPix ground = Checked(pixAddBorder(letter, 1, 0));
    pixInvert(ground.get(), ground.get());
    l_int32 grounds = 0;
    pixCountConnComp(ground.get(), 4, &grounds);
    return grounds - 1;
}

char16_t CorrectByForm(char16_t read, PIX* letter, float smallLetterHeight, EAlone alone) {
    switch (read) {
        case u'I':
        case u'l':
            return alone == EAlone::Line && IsOne(letter) ? u'1' : read;
        case u'{':
        case u'!':
        case u'|':
            return IsOne(letter) ? u'1' : read;
        case u'?':  // a small raised figure, as in "m²"
            return static_cast<float>(pixGetHeight(letter)) > smallLetterHeight ? read
                   : IsThree(letter)                                            ? u'\u00B3'
                                                                                : u'\u00B2';
        case u'-':
        case u':':  // a point is as wide as it is high
            return pixGetWidth(letter) * 2 < pixGetHeight(letter) * 3 &&
                           pixGetWidth(letter) * 3 > pixGetHeight(letter) * 2
                       ? u'\u00B7'
                       : read;
        case u'8':
        case u'$':  // in numbers, an "8" may have lost one of its holes
            return alone != EAlone::Nothing && IsSectionSign(letter) ? u'\u00A7' : read;
        default:
            return read;
    }
}

}  // namespace Recognition
