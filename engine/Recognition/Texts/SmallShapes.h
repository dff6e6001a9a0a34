#pragma once

#include "Recognition/Page/Pix.h"

#include <TextLayout/Letters.h>

/// Points, bullets and dashes are so small that an engine loses them, sees them twice or takes them for letters. Their
/// places tell what they are. All shapes are those of one word, from left to right.
namespace Recognition {

/// Whether a number or a sum of money may begin so.
constexpr bool BeginsAmount(char16_t letter) {
    return TextLayout::IsDigit(letter) || letter == u'$' || letter == u'\u00A3' || letter == u'\u20AC';
}
/// One without an accent.
constexpr bool IsCapital(char16_t letter) {
    return letter >= u'A' && letter <= u'Z';
}

struct CLostMark {
    /// The letter before which it stands.
    std::size_t letter = 0;
    char16_t mark = 0;
};

/// The points and commas of a number that were left out, the last one first: "1.1" is "11" then. Nothing where shapes
/// and letters don't match otherwise.
VObj::CArray<CLostMark> FindLostMarks(VObj::CUnicodeStringView number, const VObj::CArray<VObj::CRect>& shapes);

/// Whether a shape stands so far above the end of another one, which is a figure, that it is no line below letters.
bool IsDashBeside(const VObj::CRect& shape, const VObj::CRect& figure);

/// Whether a letter that stands alone is a ring before an item of a list: smaller than an "o", and above the line.
bool IsRing(const VObj::CRect& shape, PIX* letter, float smallLetterHeight, int32_t baseline);

}  // namespace Recognition
