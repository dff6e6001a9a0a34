/*
 * Tells by the places and sizes of its shapes whether a page holds nothing but a number between
 * two dashes, and builds the line of text for it. FindDashedNumber answers the three frames. Once
 * the number has been read, AddDashes takes those frames back and sets a dash on either side of
 * the characters, with blanks between them if the gaps are wide enough.
 */
#include "Recognition/Texts/DashedNumbers.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/ReadWord.h"

#include <algorithm>

namespace Recognition {

// Measured by the height of the number. Beside one that is 30 high, a dash is 6 to 29 wide and at
// least half as wide again as high. It begins more than 10 below the number's top and ends more
// than 5 above its foot, so what lies on the line is none.
static bool IsDashBeside(const VObj::CRect& shape, const VObj::CRect& number) {
    const int32_t height = Height(number);
    return Width(shape) * 2 >= Height(shape) * 3 && Width(shape) * 6 > height && Width(shape) < height &&
           (shape.top - number.top) * 3 > height && (number.bottom - shape.bottom) * 6 > height;
}

VObj::COptional<CDashedNumber> FindDashedNumber(PIX* page) {
    constexpr int32_t pale = 192;
    constexpr std::size_t fewest = 3;
    constexpr std::size_t most = 6;
    VObj::CArray<VObj::CRect> shapes = FindShapes(Checked(pixConvertTo1(page, pale)).get());
    // Two dashes and one to four shapes between them. With fewer, the span of figures below would
    // be empty or invalid.
    if (shapes.size() < fewest || shapes.size() > most) {
        return std::nullopt;
    }
    // From left to right, so that the outer two are the ones to be tested as dashes.
    std::ranges::sort(shapes, {}, &VObj::CRect::left);
    const VObj::CRect first = shapes.front();
    const VObj::CRect last = shapes.back();
    const std::span figures(shapes.begin() + 1, shapes.end() - 1);
    const VObj::CRect number = FrameOf(figures);
    const int32_t height = Height(number);
    const auto isFigure = [=](const VObj::CRect& shape) {
        return Height(shape) * 5 > height * 4 && Width(shape) < height;
    };
    const int32_t before = number.left - first.right;
    const int32_t behind = last.left - number.right;
    // The 4 lets even dashes that are 3 wide differ by one pixel.
    const bool areAlike = std::abs(Width(first) - Width(last)) * 4 <= std::max(Width(first), 4) &&
                          std::abs(before - behind) * 3 < height && std::min(before, behind) > 0 &&
                          std::max(before, behind) < height;
    const bool isWhole =
        areAlike && IsDashBeside(first, number) && IsDashBeside(last, number) && std::ranges::all_of(figures, isFigure);
    return isWhole ? VObj::COptional<CDashedNumber>({first, number, last}) : std::nullopt;
}

TextLayout::CRecognizedText AddDashes(const CDashedNumber& place, const TextLayout::CRecognizedText& number) {
    const int32_t height = Height(place.number);
    // Both gaps together are held against half the height: at 30, gaps of 8 and 8 make three
    // words, while 7 and 7 leave one.
    const bool areWords = (place.last.left - place.first.right - Width(place.number)) * 2 > height;
    const VObj::CUnicodeStringView dash = Width(place.first) * 5 > height * 3 ? u"\u2013" : u"-";
    TextLayout::CRecognizedText text;
    text.AddLine(Joined(place.number, Joined(place.first, place.last)));
    // The dashes take the number's first language, so it must have one.
    text.AddWord(number.languages.front());
    text.AddChar(dash, {place.first, SeenConfidence, false});
    if (areWords) {
        text.AddWord(number.languages.front());
    }
    for (std::size_t i = 0; i < number.text.size(); ++i) {
        text.AddChar(number.text.substr(i, 1), number.chars[i]);
    }
    if (areWords) {
        text.AddWord(number.languages.front());
    }
    text.AddChar(dash, {place.last, SeenConfidence, false});
    return text;
}

}  // namespace Recognition
