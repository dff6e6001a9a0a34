#include "Synthesis/WordWidths.h"

#include <TextLayout/Letters.h>

#include <cmath>
#include <numeric>

namespace Synthesis {

namespace {

/// From "a" to "z", in thousandths of the size.
using CLetterWidths = std::array<int32_t, 26>;
constexpr CLetterWidths WidthsOfSerif{444, 500, 444, 500, 444, 333, 500, 500, 278, 278, 500, 278, 778,
                                      500, 500, 500, 500, 333, 389, 278, 500, 500, 722, 500, 500, 444};
constexpr CLetterWidths WidthsOfSans{556, 556, 500, 556, 556, 278, 556, 556, 222, 222, 500, 222, 833,
                                     556, 556, 556, 556, 333, 500, 278, 556, 500, 722, 500, 500, 500};
constexpr CLetterWidths WidthsOfBoldSerif{500, 556, 444, 556, 444, 333, 500, 556, 278, 333, 556, 278, 833,
                                          556, 500, 556, 556, 444, 389, 333, 556, 500, 722, 500, 500, 444};
constexpr CLetterWidths WidthsOfBoldSans{556, 611, 556, 611, 556, 333, 611, 611, 278, 278, 556, 278, 889,
                                         611, 611, 611, 611, 389, 556, 333, 611, 556, 778, 556, 556, 500};
/// Of the faces whose letters are drawn like those with serifs.
constexpr CLetterWidths WidthsOfRoundSans{479, 525, 423, 525, 498, 305, 471, 525, 229, 239, 455, 229, 799,
                                          525, 527, 525, 525, 349, 391, 335, 525, 452, 715, 433, 453, 395};
/// The outer letters don't fill their room.
constexpr double EdgesOfSerif = 0.04;
constexpr double EdgesOfSans = 0.1;

double GetUnitWidth(VObj::CUnicodeStringView word, const CLetterWidths& widths, double edges) {
    return std::accumulate(word.begin(), word.end(), -edges, [&](double sum, char16_t unit) {
        return sum + widths[static_cast<std::size_t>(unit - u'a')] / 1000.0;
    });
}

}  // namespace

double GetUnitWidth(VObj::CUnicodeStringView word, EFace face) {
    return face == EFace::Serif ? GetUnitWidth(word, WidthsOfSerif, EdgesOfSerif)
                                : GetUnitWidth(word, WidthsOfSans, EdgesOfSans);
}

void CWordWidths::Add(VObj::CUnicodeStringView word, double width, int32_t feet) {
    constexpr int32_t leastFeet = 110;
    words.push_back({VObj::CUnicodeString(word), width});
    footedCount += feet >= leastFeet ? 1 : 0;
}

/// How far half of the words at least are from their width in a font, of whatever size it is.
double CWordWidths::FindError(const CLetterWidths& widths, double edges) const {
    VObj::CArray<double> sizes;
    for (const CWord& word : words) {
        sizes.push_back(word.width / GetUnitWidth(word.letters, widths, edges));
    }
    const double usual = TextLayout::MedianOf(sizes);
    std::ranges::transform(sizes, sizes.begin(), [=](double size) { return std::abs(size / usual - 1); });
    constexpr double ofPixels = 0.003;
    return TextLayout::MedianOf(std::move(sizes)) + ofPixels;
}

double CWordWidths::FindErrorWithSerifs() const {
    return FindError(WidthsOfSerif, EdgesOfSerif);
}

double CWordWidths::FindErrorWithoutSerifs() const {
    return std::min({FindError(WidthsOfSans, EdgesOfSans), FindError(WidthsOfBoldSans, EdgesOfSans),
                     FindError(WidthsOfRoundSans, EdgesOfSans)});
}

/// The more words still have feet, the less their widths have to say so.
double CWordWidths::FindSignsOfLostFeet() const {
    const auto count = static_cast<double>(words.size());
    const double byWidths = std::log2(FindErrorWithoutSerifs() / FindErrorWithSerifs());
    return AreEnough() ? count * (byWidths - 0.5) + 2 * footedCount : 0;
}

VObj::COptional<double> CWordWidths::FindSignsOfBold() const {
    if (!AreEnough()) {
        return std::nullopt;
    }
    const double plain = std::min(
        {FindErrorWithSerifs(), FindError(WidthsOfSans, EdgesOfSans), FindError(WidthsOfRoundSans, EdgesOfSans)});
    return std::log2(plain /
                     std::min(FindError(WidthsOfBoldSerif, EdgesOfSerif), FindError(WidthsOfBoldSans, EdgesOfSans)));
}

bool CWordWidths::AreOfPrint() const {
    constexpr double most = 0.04;
    return AreEnough() && std::min(FindErrorWithSerifs(), FindErrorWithoutSerifs()) < most;
}

}  // namespace Synthesis
