#include "Recognition/Texts/LetterForms.h"

#include "Recognition/Page/Shapes.h"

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

/// A stem with a flag at its upper left only; a bracket has one below, too.
bool IsOne(PIX* letter) {
    const CExtent stem = GetExtent(letter, 50, 75);
    const CExtent top = GetExtent(letter, 0, 45);
    const CExtent foot = GetExtent(letter, 90, 100);
    const int32_t width = stem.right - stem.left + 1;
    return width > 0 && top.right >= 0 && width * 3 < pixGetHeight(letter) &&
           (stem.left - top.left) * 2 >= std::max(width, 4) && (top.right - stem.right) * 4 <= std::max(width, 4) &&
           (stem.left - foot.left) <= foot.right - stem.right + 1;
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

/// Its stem goes on below the line, where a "u" has nothing.
bool IsMicro(PIX* letter) {
    const CExtent stem = GetExtent(letter, 80, 100);
    return stem.right >= 0 && stem.right * 2 < pixGetWidth(letter);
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

/// A letter without an accent, then with an acute, a grave, a circumflex and two dots.
constexpr VObj::CUnicodeStringView Accented[] = {u"a\u00E1\u00E0\u00E2\u00E4", u"e\u00E9\u00E8\u00EA\u00EB",
                                                 u"o\u00F3\u00F2\u00F4\u00F6", u"u\u00FA\u00F9\u00FB\u00FC",
                                                 u"A\u00C1\u00C0\u00C2\u00C4", u"E\u00C9\u00C8\u00CA\u00CB",
                                                 u"O\u00D3\u00D2\u00D4\u00D6", u"U\u00DA\u00D9\u00DB\u00DC"};
constexpr std::size_t NoAccent = 0;
constexpr std::size_t Acute = 1;
constexpr std::size_t Grave = 2;
constexpr std::size_t Circumflex = 3;
constexpr std::size_t TwoDots = 4;

const VObj::CUnicodeStringView* FindAccented(char16_t letter) {
    const auto found =
        std::ranges::find_if(Accented, [=](VObj::CUnicodeStringView each) { return each.find(letter) != each.npos; });
    return found != std::end(Accented) ? found : nullptr;
}

/// An acute leans to the right, a grave to the left. A single row of pixels tells nothing.
std::size_t FindSlope(PIX* letter, const VObj::CRect& mark) {
    if (Height(mark) < 2) {
        return NoAccent;
    }
    const CPix pixels = Checked(Cut(letter, mark).release());
    const CExtent top = GetExtent(pixels.get(), 0, 50);
    const CExtent bottom = GetExtent(pixels.get(), 50, 100);
    const int32_t lean = top.left + top.right - bottom.left - bottom.right;  // twice
    return lean * 3 > Width(mark) ? Acute : -lean * 3 > Width(mark) ? Grave : Circumflex;
}

std::size_t FindAccent(PIX* letter) {
    VObj::CArray<VObj::CRect> shapes = FindShapes(letter);
    const auto body = std::ranges::max_element(shapes, {}, Area);
    if (body == shapes.end()) {
        return NoAccent;
    }
    const VObj::CRect own = *body;
    std::erase_if(shapes, [&](const VObj::CRect& shape) {
        return shape == own || Height(shape) * 10 < Height(own) || Width(shape) * 10 < Width(own);
    });
    const bool areAbove = std::ranges::all_of(
        shapes, [&](const VObj::CRect& shape) { return shape.bottom <= own.top && Height(shape) * 2 < Height(own); });
    if (!areAbove || shapes.empty() || shapes.size() > 2) {
        return NoAccent;
    }
    if (shapes.size() == 1) {
        return FindSlope(letter, shapes[0]);
    }
    const int32_t common = std::min(shapes[0].bottom, shapes[1].bottom) - std::max(shapes[0].top, shapes[1].top);
    const bool areDots = common * 3 > std::max(Height(shapes[0]), Height(shapes[1])) * 2 &&
                         std::max(Width(shapes[0]), Width(shapes[1])) * 2 < Width(own);
    return areDots ? TwoDots : NoAccent;
}

}  // namespace

bool MayHaveAccent(char16_t read) {
    return read == u'i' || FindAccented(read) != nullptr;
}

char16_t AddAccent(char16_t read, PIX* letter) {
    if (!MayHaveAccent(read)) {
        return read;
    }
    const std::size_t accent = FindAccent(letter);
    if (read == u'i') {
        return accent == TwoDots ? u'\u00FC' : read;
    }
    const VObj::CUnicodeStringView all = *FindAccented(read);
    const bool isPlain = read == all[NoAccent];
    return accent != NoAccent && (isPlain || (read == all[Acute] && accent == Grave)) ? all[accent] : read;
}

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
        case u'u':
            return IsMicro(letter) ? u'\u00B5' : read;
        case u'\'':
        case u'\u2019':
            return FindApostrophe(read, letter);
        case u'8':
        case u'$':  // in numbers, an "8" may have lost one of its holes
            return alone != EAlone::Nothing && IsSectionSign(letter) ? u'\u00A7' : read;
        default:
            return read;
    }
}

}  // namespace Recognition
