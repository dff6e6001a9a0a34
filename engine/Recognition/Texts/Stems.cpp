#include "Recognition/Texts/Stems.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/LetterPlaces.h"
#include "Text/LineLooks.h"

#include <algorithm>

namespace Recognition {

/// Those of "jverein" and "JVerein" are taken for an "i" and an "I", though they reach lower than what is beside them.
/// An index is lower as a whole, and the shapes of other letters that do so have to be theirs.
static void TellJ(CReadWord& word) {
    constexpr VObj::CUnicodeStringView lowLetters = u"gjpqyJQ\u00E7\u00B5()[]{}|/,;_@$";
    const auto isStem = [](const CReadLetter& letter) { return letter.IsOneOf(u"iI"); };
    if (word.isKnown || word.shapes.size() < 3 || std::ranges::none_of(word.letters, isStem)) {
        return;
    }
    VObj::CArray<int32_t> bottoms;
    std::ranges::transform(word.shapes, std::back_inserter(bottoms), &VObj::CRect::bottom);
    const int32_t line = TextLayout::MedianOf(std::move(bottoms));
    const auto isLow = [&](const VObj::CRect& shape) { return IsLonger(shape.bottom - line, word, 0.18f); };
    const auto isLowLetter = [&](const CReadLetter& letter) { return letter.IsOneOf(lowLetters); };
    if (std::ranges::count_if(word.shapes, isLow) != std::ranges::count_if(word.letters, isLowLetter) + 1) {
        return;
    }
    for (CReadLetter& letter : word.letters) {
        const auto stem = isStem(letter) ? FindShapeOf(word, letter) : word.shapes.end();
        const auto isLower = [&](const VObj::CRect& other) {  // and not as a whole
            return IsLonger(stem->bottom - other.bottom, word, 0.18f) && !IsLonger(stem->top - other.top, word, 0.1f);
        };
        if (stem != word.shapes.end() && isLow(*stem) && (stem == word.shapes.begin() || isLower(stem[-1])) &&
            (stem + 1 == word.shapes.end() || isLower(stem[1]))) {
            letter.text = letter.text == u"i" ? u"j" : u"J";
        }
    }
}

/// The one of "i386" is taken for a figure, though it has a point above.
static void TellI(CReadWord& word) {
    constexpr uint8_t leastQuality = 50;
    for (CReadLetter& letter : word.letters) {
        if (letter.text != u"1" || !letter.MayBe(u"i", leastQuality)) {
            continue;
        }
        const CPix pixels = Cut(word.ink, letter.found.rect);
        VObj::CArray<VObj::CRect> shapes = pixels != nullptr ? FindShapes(pixels.get()) : VObj::CArray<VObj::CRect>();
        std::ranges::sort(shapes, {}, &VObj::CRect::top);
        if (shapes.size() == 2 && shapes[0].bottom < shapes[1].top && Height(shapes[0]) * 3 < Height(shapes[1])) {
            letter.text = u"i";
        }
    }
}

/// The ink of a stem between two heights, from its upper end.
static VObj::CRect FindInkOf(const CReadWord& word, const VObj::CRect& stem, int32_t top, int32_t bottom) {
    return FindInked(word.ink, {stem.left, stem.top + top, stem.right, stem.top + bottom});
}

/// Whether a stem without a foot has a point that touches it: that is higher than a serif, which is widest at its top.
static bool HasPointOnTop(const CReadWord& word, const VObj::CRect& stem) {
    const int32_t height = Height(stem);
    const VObj::CRect top = FindInkOf(word, stem, 0, 2);
    const VObj::CRect point = FindInkOf(word, stem, height / 8, height / 6 + 1);
    const VObj::CRect middle = FindInkOf(word, stem, height * 4 / 10, height * 6 / 10);
    const VObj::CRect foot = FindInkOf(word, stem, height * 9 / 10, height);
    const int32_t thickness = std::max(Width(middle), Width(foot));
    const int32_t aside = std::abs(point.left + point.right - middle.left - middle.right);
    return Width(point) * 3 >= thickness * 4 && Width(point) > thickness + 1 && Width(top) <= Width(point) &&
           aside <= Width(middle) / 2;
}

/// In worn print, the one of "in" is taken for a capital.
static void TellSmallI(CReadWord& word) {
    for (std::size_t i = 0; i + 1 < word.letters.size(); ++i) {
        CReadLetter& letter = word.letters[i];
        const bool mayBeSmall = letter.text == u"I" && TextLayout::IsSmallLetter(word.letters[i + 1].text[0]);
        const auto stem = mayBeSmall ? FindShapeOf(word, letter) : word.shapes.end();
        if (stem != word.shapes.end() && HasPointOnTop(word, *stem)) {
            letter.text = u"i";
        }
    }
}

void TellStems(CReadWord& word) {
    TellJ(word);
    TellI(word);
    TellSmallI(word);
}

bool HasSerifsOfI(const CReadWord& word, const VObj::CRect& stem) {
    const int32_t height = Height(stem);
    const int32_t end = std::max(height / 10, 1) + 1;
    const VObj::CRect upper = FindInkOf(word, stem, 0, end);
    const VObj::CRect middle = FindInkOf(word, stem, height * 4 / 10, height * 6 / 10);
    const VObj::CRect lower = FindInkOf(word, stem, height - end, height);
    const int32_t least = std::max(height / 16, 2);
    const bool isUpright = std::abs(upper.left - lower.left) < least;
    const bool hasSerifs = lower.right - middle.right >= least && middle.left - lower.left >= least;
    return isUpright && hasSerifs && Width(upper) * 20 > Width(lower) * 17;
}

}  // namespace Recognition
