#include "Synthesis/HeadingWords.h"

#include <TextLayout/Letters.h>

namespace Synthesis {

namespace {

/// "1,204" or "92 %", as on tiles. A year may be a heading.
bool IsFigure(VObj::CUnicodeStringView text) {
    constexpr VObj::CUnicodeStringView digits = u"0123456789";
    return text.find_first_not_of(digits) != text.npos &&
           text.find_first_not_of(u"0123456789.,%+- $\u20AC\u00A3\u00A0\n") == text.npos;
}

/// As totals do. Without a sign it may be a version or a paragraph's number; those of dishes stand behind a gap.
bool EndsWithPrice(VObj::CUnicodeStringView text) {
    constexpr VObj::CUnicodeStringView signs = u"$\u20AC\u00A3";
    const VObj::CUnicodeStringView last = text.substr(text.find_last_of(u" \u00A0\n\t") + 1);
    return last.size() < text.size() && !last.empty() &&
           (signs.find(last.front()) != signs.npos || signs.find(last.back()) != signs.npos);
}

}  // namespace

std::size_t CountNumberParts(VObj::CUnicodeStringView text) {
    const VObj::CUnicodeStringView number = text.substr(0, text.find_first_of(u" \u00A0\t"));
    const bool isNumber = number.size() > 2 && number.size() < text.size() && number.front() != u'.' &&
                          number.find_first_not_of(u"0123456789.") == number.npos;
    return isNumber ? static_cast<std::size_t>(std::ranges::count(number.substr(0, number.size() - 1), u'.')) + 1 : 0;
}

bool IsRemark(VObj::CUnicodeStringView text) {
    return IsFigure(text) || EndsWithPrice(text) || (text.starts_with(u'(') && text.find(u')') == text.size() - 1);
}

bool IsChapterNumber(VObj::CUnicodeStringView text) {
    return std::ranges::count(text, u' ') == 1 && TextLayout::IsDigit(text.back());
}

bool BeginsSmall(VObj::CUnicodeStringView text) {
    const auto begin = static_cast<std::size_t>(TextLayout::GetMarkerLength(text));
    return begin < text.size() && TextLayout::IsSmallLetter(text[begin]);
}

bool HasLabel(VObj::CUnicodeStringView text) {
    const VObj::CUnicodeStringView label = text.substr(0, text.find(u": "));
    return label.size() < text.size() && std::ranges::count(label, u' ') < 3 &&
           label.find_first_of(u"0123456789") == label.npos;
}

bool HasAddress(VObj::CUnicodeStringView text) {
    constexpr int32_t leastDigits = 5;
    const auto isCapital = [&](std::size_t i) { return i < text.size() && text[i] >= u'A' && text[i] <= u'Z'; };
    int32_t digits = 0;
    for (std::size_t i = 0; i < text.size() && digits < leastDigits; ++i) {
        const bool isDigit = TextLayout::IsDigit(text[i]);
        if (isDigit && isCapital(i + 1) && isCapital(i + 2) && !isCapital(i + 3)) {  // "OX1 2JD"
            return true;
        }
        digits = isDigit ? digits + 1 : text[i] == u' ' ? digits : 0;
    }
    return digits >= leastDigits;
}

}  // namespace Synthesis
