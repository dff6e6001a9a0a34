#include "Recognition/Texts/RaisedMarks.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

namespace {

bool IsLow(const VObj::CRect& shape, const CReadWord& word) {
    return static_cast<float>(Height(shape)) < 0.6f * word.smallLetterHeight && shape.bottom >= word.baseline - 2;
}

/// Taller than a quotation mark, and above the feet of the other letters.
bool IsRaised(const VObj::CRect& shape, const CReadWord& word) {
    const float height = static_cast<float>(Height(shape)) / word.smallLetterHeight;
    return static_cast<float>(word.baseline - shape.bottom) > 0.45f * word.smallLetterHeight && height > 0.6f &&
           height < 1.3f && Width(shape) < 2 * Height(shape);
}

/// As tall as the engine reads letters best, with paper around it.
CPix Enlarge(const CPix& mark) {
    constexpr float wanted = 36;
    const float scale = wanted / static_cast<float>(pixGetHeight(mark.get()));
    const CPix enlarged = Checked(pixScaleGrayLI(mark.get(), scale, scale));
    return Checked(pixAddBorder(enlarged.get(), 20, 255));
}

bool IsRead(const CReadLetter& letter) {
    return letter.text == u"*" || TextLayout::IsDigit(letter.text[0]) || TextLayout::IsLetter(letter.text[0]);
}

}  // namespace

void ReadRaisedMark(CReadWord& word, PIX* gray, const CReadAlone& read) {
    constexpr std::ptrdiff_t most = 3;
    const auto isRaised = [&](const VObj::CRect& shape) { return IsRaised(shape, word); };
    const auto begin = std::find_if_not(word.shapes.rbegin(), word.shapes.rend(), isRaised).base();
    const std::ptrdiff_t shapeCount = word.shapes.end() - begin;
    if (begin == word.shapes.begin() || shapeCount == 0 || shapeCount > most) {
        return;
    }
    const VObj::CRect place = FrameOf({begin, word.shapes.end()});
    const bool isBehindPoint = IsLow(begin[-1], word);
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto misread = std::ranges::find_if_not(letters, [&](const CReadLetter& letter) {
        return MiddleOf(letter.found.rect).x < place.left || (isBehindPoint && letter.IsOneOf(u".,"));
    });
    // The engine may leave out what stands behind a point. Elsewhere only dirt is left out.
    if (misread == letters.end() ? !isBehindPoint : std::any_of(misread, letters.end(), IsRead)) {
        return;
    }
    const VObj::CUnicodeString mark = read(Enlarge(Cut(gray, place)).get());
    if (mark.empty()) {
        return;
    }
    letters.erase(misread, letters.end());
    const auto count = static_cast<int32_t>(mark.size());
    for (int32_t i = 0; i < count; ++i) {
        const VObj::CRect own{place.left + Width(place) * i / count, place.top,
                              place.left + Width(place) * (i + 1) / count, place.bottom};
        letters.push_back(
            {VObj::CUnicodeString(1, mark[static_cast<std::size_t>(i)]), {own, SeenConfidence, false}, {}});
    }
}

}  // namespace Recognition
