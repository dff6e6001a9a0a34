#include "Recognition/Texts/Accents.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/LetterForms.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

namespace {

/// In the order of the letters below, where a blank stands for those that are rare or can't be told from others: a
/// tilde looks like two dots that have run into each other.
enum EAccent : std::size_t { NoAccent, Acute, Grave, Circumflex, TwoDots, Caron, Tilde, Ring, Dot };

/// Letters whose accents are frequent come first.
constexpr VObj::CUnicodeStringView Accented[] = {u"a\u00E1\u00E0\u00E2\u00E4  \u00E5",
                                                 u"e\u00E9\u00E8\u00EA\u00EB\u011B  ",
                                                 u"o\u00F3\u00F2\u00F4\u00F6   ",
                                                 u"u\u00FA\u00F9\u00FB\u00FC  \u016F",
                                                 u"A\u00C1\u00C0\u00C2\u00C4  \u00C5",
                                                 u"E\u00C9\u00C8\u00CA\u00CB\u011A  ",
                                                 u"O\u00D3\u00D2\u00D4\u00D6   ",
                                                 u"U\u00DA\u00D9\u00DB\u00DC  \u016E",
                                                 u"i\u00ED \u00EE\u00EF   ",
                                                 u"y\u00FD \u0177\u00FF   ",
                                                 u"w  \u0175    ",
                                                 u"n\u0144   \u0148\u00F1 ",
                                                 u"c\u0107   \u010D  ",
                                                 u"s\u015B   \u0161  ",
                                                 u"z\u017A   \u017E  \u017C",
                                                 u"r    \u0159  ",
                                                 u"g    \u011F\u011F ",
                                                 u"I\u00CD  \u00CF   ",
                                                 u"N\u0143   \u0147\u00D1 ",
                                                 u"C\u0106   \u010C  ",
                                                 u"S\u015A   \u0160  ",
                                                 u"Z\u0179   \u017D  \u017B",
                                                 u"R    \u0158  "};
constexpr std::ptrdiff_t FrequentCount = 8;

const VObj::CUnicodeStringView* FindAccented(char16_t letter) {
    const auto found =
        std::ranges::find_if(Accented, [=](VObj::CUnicodeStringView each) { return each.find(letter) != each.npos; });
    return letter != u' ' && found != std::end(Accented) ? found : nullptr;
}

/// An acute leans to the right, a grave to the left; a circumflex points up and a caron down, and both are wide; a ring
/// has a hole, and a tilde is wide everywhere. A single row of pixels tells nothing.
EAccent FindForm(PIX* letter, const VObj::CRect& mark) {
    if (Height(mark) < 2) {
        return NoAccent;
    }
    const CPix pixels = Checked(Cut(letter, mark).release());
    const int32_t part = Height(mark) < 6 ? 50 : 34;  // of its height, in %
    const CExtent top = GetExtent(pixels.get(), 0, part);
    const CExtent bottom = GetExtent(pixels.get(), 100 - part, 100);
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
    if (isWide || width * 3 < static_cast<int32_t>(pixGetWidth(letter)) || width * 4 < Height(mark) * 5) {
        return NoAccent;  // as the dot of an "i"
    }
    return topWidth * 6 < bottomWidth * 5 ? Circumflex : bottomWidth * 6 < topWidth * 5 ? Caron : NoAccent;
}

/// Dirt above a small letter is lower than its accent would be, and narrower than a tilde. Where the engine has seen an
/// accent, dirt has no form of one.
bool IsDirtAbove(char16_t read, PIX* letter, const VObj::CArray<VObj::CRect>& shapes, const VObj::CRect& body) {
    return shapes.size() == 2 && std::ranges::any_of(shapes, [&](const VObj::CRect& shape) {
               return shape.bottom <= body.top && Height(shape) * 5 < Height(body) && Width(shape) * 2 < Width(body) &&
                      (read <= u'z' || FindForm(letter, shape) == NoAccent);
           });
}

/// As that of an "i": as wide as high, in the middle and near.
bool IsDotAbove(const VObj::CArray<VObj::CRect>& shapes, const VObj::CRect& body) {
    return shapes.size() == 2 && std::ranges::any_of(shapes, [&](const VObj::CRect& shape) {
               return shape.bottom <= body.top && (body.top - shape.bottom) * 4 < Height(body) &&
                      std::abs(Width(shape) - Height(shape)) * 3 <= Height(shape) && Height(shape) * 9 > Height(body) &&
                      std::abs(MiddleOf(shape).x - MiddleOf(body).x) * 6 <= Width(body);
           });
}

EAccent FindAccent(PIX* letter, VObj::CArray<VObj::CRect> shapes, const VObj::CRect& own) {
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

/// Engines that don't know an "\u00F4" take it for an "\u00E9", but nothing crosses it in the middle.
bool IsRound(PIX* letter, const VObj::CRect& body) {
    const int32_t room = Width(body) / 3;
    const CPix middle =
        Cut(letter, {body.left + room, body.top + Height(body) / 3, body.right - room, body.bottom - Height(body) / 3});
    return middle != nullptr && GetBlackShare(middle.get()) == 0;
}

/// How much wider than its stem an "i" is above.
float GetWidthAbove(PIX* letter) {
    const CExtent stem = GetExtent(letter, 55, 75);
    return static_cast<float>(GetExtent(letter, 0, 20).GetWidth()) / static_cast<float>(std::max(stem.GetWidth(), 1));
}

}  // namespace

bool MayHaveAccent(char16_t read) {
    return FindAccented(read) != nullptr;
}

char16_t AddAccent(char16_t read, PIX* letter, bool isInName) {
    const VObj::CArray<VObj::CRect> shapes = FindShapes(letter);
    const VObj::CRect body = shapes.empty() ? VObj::CRect() : *std::ranges::max_element(shapes, {}, Height);
    const VObj::CUnicodeStringView* const found =
        FindAccented(read == u'\u00E9' && IsRound(letter, body) ? u'o' : read);
    if (found == nullptr || shapes.size() < 2) {
        return read;
    }
    const VObj::CUnicodeStringView all = *found;
    if (TextLayout::IsSmallLetter(read) && IsDirtAbove(read, letter, shapes, body)) {
        return read == u'\u00E9' ? u'e' : read;
    }
    EAccent accent = FindAccent(letter, shapes, body);
    if (accent == NoAccent && isInName && all.size() > Dot && IsDotAbove(shapes, body)) {
        return all[Dot];
    }
    if (read == u'i' && accent == TwoDots) {
        const bool isWide = GetExtent(letter, 55, 75).GetWidth() * 2 > pixGetHeight(letter);
        return isWide ? u'\u00FC' : isInName ? u'\u00EF' : read;
    }
    if (all[accent] == u' ' && (accent == Circumflex || accent == Caron)) {  // small ones look alike
        accent = accent == Caron ? Circumflex : Caron;
    }
    const float above = read == u'i' ? GetWidthAbove(letter) : 0;
    const bool isHat = above > 2.1f && accent == Circumflex;  // no dot is so wide
    const bool isDot = read == u'i' && (accent == Circumflex ? !isHat : above < 1.8f);
    const bool isRare = (found - Accented >= FrequentCount || accent > TwoDots) && !isHat;
    if (accent == NoAccent || all[accent] == u' ' || (isRare && !isInName) || isDot) {
        return read;
    }
    // Engines take accents that they don't know for others. But two dots that touch are wider than a stroke.
    const bool isStroke =
        accent != TwoDots && accent != Tilde && GetExtent(letter, 0, 15).GetWidth() * 2 < pixGetWidth(letter);
    return read == all[NoAccent] || read == u'\u00E9' || (read == all[Acute] && accent == Grave) ||
                   (read == all[TwoDots] && isStroke)
               ? all[accent]
               : read;
}

}  // namespace Recognition
