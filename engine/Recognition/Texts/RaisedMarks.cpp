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

}  // namespace

void ReadRaisedMark(CReadWord& word, PIX* gray, const CReadAlone& read) {
    constexpr std::size_t most = 3;
    std::size_t begin = word.shapes.size();
    while (begin > 0 && IsRaised(word.shapes[begin - 1], word)) {
        --begin;
    }
    if (begin == 0 || begin == word.shapes.size() || word.shapes.size() - begin > most) {
        return;
    }
    const VObj::CRect place = FrameOf(std::span(word.shapes).subspan(begin));
    const bool isBehindPoint = IsLow(word.shapes[begin - 1], word);
    VObj::CArray<CReadLetter>& letters = word.letters;
    const auto isBefore = [&](const CReadLetter& letter) {
        return MiddleOf(letter.found.rect).x < place.left || (isBehindPoint && letter.IsOneOf(u".,"));
    };
    const auto misread = std::ranges::find_if_not(letters, isBefore);
    const auto isRead = [](const CReadLetter& letter) {
        const char16_t unit = letter.text[0];
        return unit == u'*' || TextLayout::IsDigit(unit) || TextLayout::IsLetter(unit);
    };
    const bool isLost = misread == letters.end() && isBehindPoint;  // elsewhere it is dirt
    if (!isLost && (misread == letters.end() || std::any_of(misread, letters.end(), isRead))) {
        return;
    }
    constexpr float wanted = 36;
    const float scale = wanted / static_cast<float>(Height(place));
    const CPix enlarged = Checked(pixScaleGrayLI(Cut(gray, place).get(), scale, scale));
    const VObj::CUnicodeString mark = read(Checked(pixAddBorder(enlarged.get(), 20, 255)).get());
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
