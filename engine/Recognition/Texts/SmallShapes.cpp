/*
 * Tells points, commas, dashes and rings from letters and dust by comparing boxes in shares of a
 * letter's height. FindLostMarks steps through the shapes of a number and its letters together,
 * and asks FindMark only where the letters on both sides are digits. The other two functions are
 * single tests, and nothing is kept between calls.
 */
#include "Recognition/Texts/SmallShapes.h"

#include "Recognition/Texts/LetterForms.h"

#include <algorithm>

namespace Recognition {

namespace {

/// A point stands on the line and is about as wide as it is high; a comma goes on below. Both have gaps of their own.
/// Answers 0 for everything else, as for dust.
char16_t FindMark(const VObj::CRect& before, const VObj::CRect& shape, const VObj::CRect& behind) {
    const int32_t height = std::max(Height(before), Height(behind));
    const int32_t base = std::max(before.bottom, behind.bottom);
    const bool isApart = shape.left >= before.right && behind.left >= shape.right;
    // Beside figures 30 high, the top has to be 4 to 9 above the base, and the width 3 to 7.
    const bool isLow = (base - shape.top) * 3 < height && (base - shape.top) * 10 > height;
    if (!isApart || !isLow || Width(shape) * 10 < height || Width(shape) * 4 > height) {
        return 0;
    }
    const int32_t below = shape.bottom - base;
    const bool isRound = std::abs(Width(shape) - Height(shape)) * 3 <= std::max(Width(shape), Height(shape));
    // At that height, a point ends within 1 of the base, and a comma 2 to 7 below it.
    return std::abs(below) * 16 <= height && isRound                                           ? u'.'
           : below * 16 > height && below * 4 < height && Height(shape) * 4 > Width(shape) * 5 ? u','
                                                                                               : u'\0';
}

}  // namespace

VObj::CArray<CLostMark> FindLostMarks(VObj::CUnicodeStringView number, const VObj::CArray<VObj::CRect>& shapes) {
    VObj::CArray<CLostMark> lost;
    std::size_t letter = 0;
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        const bool isBetween = letter > 0 && letter < number.size() && i + 1 < shapes.size() &&
                               TextLayout::IsDigit(number[letter - 1]) && TextLayout::IsDigit(number[letter]);
        const char16_t mark = isBetween ? FindMark(shapes[i - 1], shapes[i], shapes[i + 1]) : u'\0';
        if (mark != 0) {
            // A mark uses up a shape but no letter: "11" with three shapes gives {1, '.'}, and the
            // count still ends at 2. Inserting the marks from the last to the first keeps the
            // other indexes valid.
            lost.insert(lost.begin(), {letter, mark});
        } else {
            ++letter;
        }
    }
    // One shape too many or too few, as where letters touch, makes all indexes doubtful.
    return letter == number.size() ? lost : VObj::CArray<CLostMark>();
}

bool IsDashBeside(const VObj::CRect& shape, const VObj::CRect& figure) {
    return Width(shape) > 2 * Height(shape) && (figure.bottom - shape.bottom) * 5 > Height(figure) &&
           shape.top > figure.top;
}

bool IsRing(const VObj::CRect& shape, PIX* letter, float smallLetterHeight, int32_t baseline) {
    const bool isRound = std::abs(Width(shape) - Height(shape)) * 8 <= Height(shape);
    const auto height = static_cast<float>(Height(shape));
    const auto above = static_cast<float>(baseline - shape.bottom);
    // The hole rules out filled dots.
    return isRound && height < 0.85f * smallLetterHeight && above > 0.1f * smallLetterHeight && CountHoles(letter) == 1;
}

}  // namespace Recognition
