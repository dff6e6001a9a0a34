/// The text of a PDF page as it is stored:
///
///     readable, hidden, strange: bools; width and height in inches: doubles
///     count, fonts {name, size as int32, bold, italic}
///     count, letters {code; steps from the letter before: its right edge to left, top to top, bottom to bottom;
///         width; 4 * font + 2 at a word's end + 1 before a blank}
///
/// A picture: its left, top, right and bottom edge as floats, whether it is made of pixels.
///
/// What a letter has are small values and steps (Text/StoredTexts.h). Places count in 1/8000 of the page's width and
/// height, a third of a pixel of a usual picture, so a letter mostly takes 6 bytes.

#include "Brisca/PageText.h"

#include "Text/StoredTexts.h"

#include <cmath>

namespace Brisca {

namespace {

constexpr int32_t WholePage = 8000;

void SerializePlace(VObj::CArchive& archive, CPageText::CLetter& letter, VObj::CRect& before) {
    const auto toSteps = [](float share) { return static_cast<int32_t>(std::lround(share * WholePage)); };
    const auto toShare = [](int32_t steps) { return static_cast<float>(steps) / WholePage; };
    VObj::CRect place{toSteps(letter.left), toSteps(letter.top), toSteps(letter.right), toSteps(letter.bottom)};
    TextLayout::SerializeStep(archive, place.left, before.right);
    TextLayout::SerializeStep(archive, place.top, before.top);
    TextLayout::SerializeStep(archive, place.bottom, before.bottom);
    TextLayout::SerializeStep(archive, place.right, place.left);
    archive.Check(VObj::CRect{0, 0, WholePage, WholePage}.IncludesRect(place));
    letter.left = toShare(place.left);
    letter.top = toShare(place.top);
    letter.right = toShare(place.right);
    letter.bottom = toShare(place.bottom);
    before = place;
}

}  // namespace

void CPageText::Serialize(VObj::CArchive& archive) {
    constexpr std::size_t leastLetterSize = 6;
    constexpr int32_t lastCode = 0x10FFFF;
    archive.Serialize(isReadable, isHidden, isStrange, width, height, fonts);
    archive.Check(width > 0 && height > 0 && std::isfinite(width) && std::isfinite(height));
    letters.resize(archive.SerializeCount(letters.size(), leastLetterSize));
    VObj::CRect before;
    for (CLetter& letter : letters) {
        auto code = static_cast<int32_t>(letter.code);
        archive.SerializeSmallValue(code);
        archive.Check(code > 0 && code <= lastCode && (code & ~0x7FF) != 0xD800);
        letter.code = static_cast<char32_t>(code);
        SerializePlace(archive, letter, before);
        int32_t marks = 4 * letter.font + (letter.endsWord ? 2 : 0) + (letter.isBeforeBlank ? 1 : 0);
        archive.SerializeSmallValue(marks);
        archive.Check(marks >= 0 && marks / 4 < std::ssize(fonts));
        letter.font = marks / 4;
        letter.endsWord = (marks & 2) != 0;
        letter.isBeforeBlank = (marks & 1) != 0;
    }
}

void CPageText::CPicture::Serialize(VObj::CArchive& archive) {
    archive.Serialize(left, top, right, bottom, isRaster);
    archive.Check(left >= 0 && left <= right && right <= 1 && top >= 0 && top <= bottom && bottom <= 1);
}

}  // namespace Brisca
