#include "Recognition/Texts/Accents.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/LetterForms.h"

#include <algorithm>

namespace Recognition {

namespace {

/// In the order of the letters below, where a blank stands for those that are rare or can't be told from others: a
/// tilde looks like two dots that have run into each other.
enum EAccent : std::size_t { NoAccent, Acute, Grave, Circumflex, TwoDots, Caron, Tilde, Ring };

/// Letters whose accents are frequent come first.
constexpr VObj::CUnicodeStringView Accented[] = {u"a\u00E1\u00E0\u00E2\u00E4  \u00E5",
                                                 u"e\u00E9\u00E8\u00EA\u00EB\u011B  ",
                                                 u"o\u00F3\u00F2\u00F4\u00F6   ",
                                                 u"u\u00FA\u00F9\u00FB\u00FC  \u016F",
                                                 u"A\u00C1\u00C0\u00C2\u00C4  \u00C5",
                                                 u"E\u00C9\u00C8\u00CA\u00CB\u011A  ",
                                                 u"O\u00D3\u00D2\u00D4\u00D6   ",
                                                 u"U\u00DA\u00D9\u00DB\u00DC  \u016E",
                                                 u"i\u00ED  \u00EF   ",
                                                 u"y\u00FD  \u00FF   ",
                                                 u"n\u0144   \u0148\u00F1 ",
                                                 u"c\u0107   \u010D  ",
                                                 u"s\u015B   \u0161  ",
                                                 u"z\u017A   \u017E  ",
                                                 u"r    \u0159  ",
                                                 u"I\u00CD  \u00CF   ",
                                                 u"N\u0143   \u0147\u00D1 ",
                                                 u"C\u0106   \u010C  ",
                                                 u"S\u015A   \u0160  ",
                                                 u"Z\u0179   \u017D  ",
                                                 u"R    \u0158  "};
constexpr std::ptrdiff_t FrequentCount = 8;

const VObj::CUnicodeStringView* FindAccented(char16_t letter) {
    const auto found =
        std::ranges::find_if(Accented, [=](VObj::CUnicodeStringView each) { return each.find(letter) != each.npos; });
    return letter != u' ' && found != std::end(Accented) ? found : nullptr;
}

/// An acute leans to the right, a grave to the left; a circumflex points up and a caron down; a ring has a hole, and a
/// tilde is wide everywhere. A single row of pixels tells nothing.
EAccent FindForm(PIX* letter, const VObj::CRect& mark) {
    if (Height(mark) < 2) {
        return NoAccent;
    }
    const CPix pixels = Checked(Cut(letter, mark).release());
    const CExtent top = GetExtent(pixels.get(), 0, 50);
    const CExtent bottom = GetExtent(pixels.get(), 50, 100);
    const int32_t lean = top.left + top.right - bottom.left - bottom.right;  // twice
    const int32_t width = Width(mark);
    const int32_t topWidth = top.GetWidth();
    const int32_t bottomWidth = bottom.GetWidth();
    if (CountHoles(pixels.get()) == 1) {
        return Ring;
    }
    const bool isWide = std::min(topWidth, bottomWidth) * 4 > width * 3;
    if (isWide && width >= 2 * Height(mark)) {
        return Tilde;
    }
    if (std::abs(lean) * 3 > width) {
        return lean > 0 ? Acute : Grave;
    }
    if (isWide) {
        return NoAccent;
    }
    return topWidth * 6 < bottomWidth * 5 ? Circumflex : bottomWidth * 6 < topWidth * 5 ? Caron : NoAccent;
}

EAccent FindAccent(PIX* letter) {
    VObj::CArray<VObj::CRect> shapes = FindShapes(letter);
    const auto body = std::ranges::max_element(shapes, {}, Height);
    if (body == shapes.end()) {
        return NoAccent;
    }
    const VObj::CRect own = *body;
    std::erase_if(shapes, [&](const VObj::CRect& shape) {
        const bool isOfNextLetter = (shape.left == 0 || shape.right == pixGetWidth(letter)) &&
                                    Width(shape) * 2 <= Height(shape);  // as the hook of an "f"
        return shape == own || isOfNextLetter || Height(shape) * 10 < Height(own) || Width(shape) * 10 < Width(own);
    });
    const bool areAbove = std::ranges::all_of(
        shapes, [&](const VObj::CRect& shape) { return shape.bottom <= own.top && Height(shape) * 2 < Height(own); });
    if (!areAbove || shapes.empty() || shapes.size() > 2) {
        return NoAccent;
    }
    if (shapes.size() == 1) {
        return FindForm(letter, shapes[0]);
    }
    const int32_t common = std::min(shapes[0].bottom, shapes[1].bottom) - std::max(shapes[0].top, shapes[1].top);
    const bool areDots = common * 3 >= std::max(Height(shapes[0]), Height(shapes[1])) * 2 &&
                         std::max(Width(shapes[0]), Width(shapes[1])) * 2 < pixGetWidth(letter);
    return areDots ? TwoDots : NoAccent;
}

/// The dot of an "i" is no accent: that is much wider than the stem.
bool IsDot(PIX* letter) {
    const CExtent mark = GetExtent(letter, 0, 15);
    const CExtent stem = GetExtent(letter, 55, 75);
    return mark.GetWidth() * 10 < stem.GetWidth() * 18;
}

}  // namespace

bool MayHaveAccent(char16_t read) {
    return FindAccented(read) != nullptr;
}

char16_t AddAccent(char16_t read, PIX* letter, bool isInName) {
    const VObj::CUnicodeStringView* const found = FindAccented(read);
    if (found == nullptr) {
        return read;
    }
    const VObj::CUnicodeStringView all = *found;
    EAccent accent = FindAccent(letter);
    if (read == u'i' && accent == TwoDots) {
        const bool isWide = GetExtent(letter, 55, 75).GetWidth() * 2 > pixGetHeight(letter);
        return isWide ? u'\u00FC' : isInName ? u'\u00EF' : read;
    }
    if (all[accent] == u' ' && (accent == Circumflex || accent == Caron)) {  // small ones look alike
        accent = accent == Caron ? Circumflex : Caron;
    }
    const bool isRare = found - Accented >= FrequentCount || accent > TwoDots;
    if (accent == NoAccent || all[accent] == u' ' || (isRare && !isInName) || (read == u'i' && IsDot(letter))) {
        return read;
    }
    // Engines take accents of other languages for those of their own. But two dots that touch are wider than a stroke.
    const bool isStroke =
        accent != TwoDots && accent != Tilde && GetExtent(letter, 0, 15).GetWidth() * 2 < pixGetWidth(letter);
    return read == all[NoAccent] || (read == all[Acute] && accent == Grave) || (read == all[TwoDots] && isStroke)
               ? all[accent]
               : read;
}

}  // namespace Recognition
