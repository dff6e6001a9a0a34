#include "Recognition/Texts/LetterForms.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

/// A stem with a flag at its upper left only; a bracket has one below, too.
bool IsOne(PIX* letter) {
    const CExtent stem = GetExtent(letter, 50, 75);
    const CExtent top = GetExtent(letter, 0, 45);
    const CExtent foot = GetExtent(letter, 90, 100);
    const int32_t width = stem.GetWidth();
    return width > 0 && top.right >= 0 && width * 3 < pixGetHeight(letter) &&
           (stem.left - top.left) * 2 >= std::max(width, 4) && (top.right - stem.right) * 4 <= std::max(width, 4) &&
           (stem.left - foot.left) <= foot.right - stem.right + 1;
}

/// Below its middle, a "2" turns to the left and a "3" to the right. And only a "2" has a flat foot.
bool IsThree(PIX* letter) {
    const CExtent lower = GetExtent(letter, 55, 75);
    const CPix foot = Cut(letter, {0, pixGetHeight(letter) * 9 / 10, pixGetWidth(letter), pixGetHeight(letter)});
    return lower.left + lower.right > pixGetWidth(letter) && GetBlackShare(foot.get()) < 0.8f;
}

/// The arm of a "k" begins lower than its stem, that of a "K" as high.
bool IsSmallK(PIX* letter) {
    return GetExtent(letter, 0, 18).right * 5 < pixGetWidth(letter) * 3;
}

/// Only the sign for ohms stands on two feet, one at each side.
bool IsOhm(PIX* letter) {
    const CExtent foot = GetExtent(letter, 92, 100);
    const l_int32 width = pixGetWidth(letter);
    return CountHoles(letter) == 0 && foot.left * 8 < width && (width - foot.right) * 8 < width;
}

/// A short stroke down from half the height, and a long one up to the right.
bool IsTick(PIX* letter) {
    const l_int32 width = pixGetWidth(letter);
    const CExtent top = GetExtent(letter, 0, 30);
    const CExtent middle = GetExtent(letter, 40, 50);
    const CExtent end = GetExtent(letter, 90, 100);
    return top.right >= 0 && top.left * 2 > width && middle.right * 10 < width * 9 && end.left + end.right < width;
}

/// The short stroke of a tick, which a slash hasn't.
bool HasHookBelow(PIX* letter) {
    return GetExtent(letter, 50, 75).left < GetExtent(letter, 92, 100).left;
}

/// The lower end of a "+" is its stem, and that of "\u00B1" a stroke as wide as the sign.
bool HasStrokeBelow(PIX* letter) {
    return GetExtent(letter, 90, 100).GetWidth() * 4 > pixGetWidth(letter) * 3;
}

/// It has one hole, in its middle, where other letters have a stroke.
bool IsSectionSign(PIX* letter) {
    l_uint32 middle = 0;
    pixGetPixel(letter, pixGetWidth(letter) / 2, pixGetHeight(letter) / 2, &middle);
    return middle == 0 && CountHoles(letter) == 1;
}

/// A ring with a stroke through it, which stands out at the upper right and the lower left.
bool IsStruckRing(PIX* letter) {
    const l_int32 width = pixGetWidth(letter);
    return width * 5 > pixGetHeight(letter) * 4 && CountHoles(letter) == 2 &&
           GetExtent(letter, 0, 8).right * 10 > width * 8 && GetExtent(letter, 92, 100).left * 10 < width * 2;
}

/// The tail of a curved apostrophe goes to the left. That of a typewriter's becomes thinner on both sides.
char16_t FindApostrophe(char16_t read, PIX* letter) {
    constexpr l_int32 fewest = 7;  // rows that tell
    const l_int32 height = pixGetHeight(letter);
    if (height < fewest) {
        return read;
    }
    const CExtent middle = GetExtent(letter, 45, 60);
    const CExtent end = GetExtent(letter, 100 - 100 / height, 100);
    const int32_t shift = middle.left + middle.right - end.left - end.right;  // twice
    return shift >= 2 ? u'\u2019' : shift <= 0 ? u'\'' : read;
}

}  // namespace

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

bool IsCrossedL(PIX* letter) {
    const CExtent top = GetExtent(letter, 12, 24);
    const CExtent upper = GetExtent(letter, 40, 52);
    const CExtent lower = GetExtent(letter, 56, 70);
    const CExtent stem = GetExtent(letter, 76, 88);
    const int32_t room = std::max(stem.GetWidth() / 2, 2);
    const bool isStem = stem.right >= 0 && stem.GetWidth() * 3 < pixGetHeight(letter) &&
                        top.GetWidth() <= stem.GetWidth() + 1 && std::abs(top.left - stem.left) <= 1;
    return isStem && upper.right - stem.right >= room && stem.left - lower.left >= room && lower.left < upper.left &&
           lower.right < upper.right;
}

bool IsMicro(PIX* letter) {
    const CExtent stem = GetExtent(letter, 80, 100);
    const l_int32 width = pixGetWidth(letter);
    const CPix middle = Cut(letter, {width * 2 / 5, 0, width * 3 / 5, pixGetHeight(letter) / 3});
    return stem.right >= 0 && stem.right * 2 < width && middle != nullptr && GetBlackShare(middle.get()) == 0;
}

int32_t CountHoles(PIX* letter) {
    const CPix ground = Checked(pixAddBorder(letter, 1, 0));
    pixInvert(ground.get(), ground.get());
    l_int32 grounds = 0;
    pixCountConnComp(ground.get(), 4, &grounds);
    return grounds - 1;
}

bool IsFive(PIX* letter) {
    const l_int32 width = pixGetWidth(letter);
    const CExtent upper = GetExtent(letter, 25, 36);
    const CExtent lower = GetExtent(letter, 58, 70);
    return upper.right >= 0 && lower.right >= 0 && upper.right * 3 < width * 2 && lower.left * 2 > width;
}

bool IsRaisedA(PIX* letter) {
    return GetExtent(letter, 34, 42).left > pixGetWidth(letter) / 3;  // there may be nothing at all
}

char16_t CorrectByForm(char16_t read, PIX* letter, float smallLetterHeight, EAlone alone) {
    switch (read) {
        case u'I':
        case u'l':
            return alone == EAlone::Line && IsOne(letter) ? u'1' : read;
        case u'\\':
            return GetBlackShare(letter) > 0.8f ? u'|' : read;
        case u'!':  // it has a gap above its point
            return IsOne(letter) ? u'1' : GetBlackShare(letter) > 0.9f ? u'|' : read;
        case u'{':
        case u')':
        case u'|':
        case u']':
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
        case u'K':
            return IsSmallK(letter) ? u'k' : read;
        case u'Q':
            return IsOhm(letter) ? u'\u03A9' : alone != EAlone::Nothing && IsStruckRing(letter) ? u'\u00D8' : read;
        case u'D':
        case u'O':
        case u'0':
        case u'@':
        case u'\u00A9':  // a diameter
            return alone != EAlone::Nothing && IsStruckRing(letter) ? u'\u00D8' : read;
        case u'v':
        case u'V':
        case u'y':
        case u'Y':
            return alone != EAlone::Nothing && IsTick(letter) ? u'\u2713' : read;
        case u'/':
            return alone != EAlone::Nothing && IsTick(letter) && HasHookBelow(letter) ? u'\u2713' : read;
        case u'+':
            return HasStrokeBelow(letter) ? u'\u00B1' : read;
        case u'u':
            return IsMicro(letter) ? u'\u00B5' : read;
        case u'\'':
        case u'\u2019':
            return FindApostrophe(read, letter);
        case u'5':
        case u'8':
        case u'$':  // in numbers, an "8" may have lost one of its holes
            return alone != EAlone::Nothing && IsSectionSign(letter) ? u'\u00A7' : read;
        default:
            return read;
    }
}

/// Of its two figures; 0 where they are rings or none of a frequent one.
static char16_t ReadFraction(PIX* upper, PIX* lower) {
    if (CountHoles(upper) > 0 || GetBlackShare(upper) > 0.7f) {
        return 0;
    }
    const l_int32 width = pixGetWidth(upper);
    // A "1" is thin in its middle, where a "3" has its arm and a ring is widest; and only a "3" is wide again below.
    const int32_t arm = GetExtent(upper, 40, 60).GetWidth();
    if (arm * 4 > width * 3) {
        return 0;
    }
    const bool isThree = arm * 5 > width * 3 || GetExtent(upper, 70, 88).GetWidth() * 4 > width * 3;
    // A "4" stands on its stem, below a stroke as wide as it. That is at its right or, in italics, thinner than a
    // ring's lower end. A "2" has a wide foot.
    const CExtent foot = GetExtent(lower, 85, 100);
    if (foot.GetWidth() * 4 <= pixGetWidth(lower) * 3) {
        const bool isStem =
            (foot.left + foot.right + 1) * 5 > pixGetWidth(lower) * 6 || foot.GetWidth() * 5 <= pixGetWidth(lower) * 2;
        const bool isFour = isStem && GetExtent(lower, 50, 88).GetWidth() * 10 > pixGetWidth(lower) * 9;
        return !isFour ? u'\0' : isThree ? u'\u00BE' : u'\u00BC';
    }
    return isThree || CountHoles(lower) > 0 ? u'\0' : u'\u00BD';
}

/// A stroke from the lower left to the upper right, with a small figure on each side, which may be in pieces. Those of
/// "%" are rings.
char16_t FindFraction(PIX* shape) {
    const int32_t height = pixGetHeight(shape);
    VObj::CArray<VObj::CRect> parts = FindShapes(shape);
    std::erase_if(parts, [](const VObj::CRect& part) { return Area(part) <= 3; });
    const auto highest = std::ranges::max_element(parts, {}, Height);
    const VObj::CRect stroke = parts.empty() ? VObj::CRect() : *highest;
    if (parts.size() < 3 || Height(stroke) * 10 < height * 8 || Width(stroke) * 3 < height) {
        return 0;
    }
    parts.erase(highest);
    const auto right =
        std::ranges::partition(parts, [&](const VObj::CRect& part) { return MiddleOf(part).x < MiddleOf(stroke).x; });
    if (right.begin() == parts.begin() || right.empty()) {
        return 0;
    }
    const VObj::CRect first = FrameOf({parts.begin(), right.begin()});
    const VObj::CRect second = FrameOf({right.begin(), right.end()});
    if (first.bottom * 3 > height * 2 || second.top * 3 < height ||
        std::min(Height(first), Height(second)) * 3 < height) {
        return 0;
    }
    const CPix upper = Checked(Cut(shape, first).release());
    const CPix lower = Checked(Cut(shape, second).release());
    return ReadFraction(upper.get(), lower.get());
}

}  // namespace Recognition
