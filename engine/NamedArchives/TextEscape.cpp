/*
 * Replaces unsuitable UTF-16 units by a mark and four hexadecimal digits, and turns them back.
 * Both directions share Mark, Digits and CodeLength, so a change to one of these makes texts
 * escaped earlier unreadable.
 */
#include "NamedArchives/TextEscape.h"

namespace Kavari {

namespace {

constexpr char16_t Mark = u'\u241B';
constexpr VObj::CUnicodeStringView Digits = u"0123456789ABCDEF";
constexpr std::size_t CodeLength = 4;

constexpr bool IsHighSurrogate(char16_t unit) {
    return unit >= 0xD800 && unit < 0xDC00;
}
constexpr bool IsLowSurrogate(char16_t unit) {
    return unit >= 0xDC00 && unit < 0xE000;
}
constexpr bool IsPlain(char16_t unit) {
    const bool isControl = unit < u' ' && unit != u'\t' && unit != u'\n' && unit != u'\r';
    // Mark is not plain, as otherwise a "␛0041" in the original text would come back as "A". XML
    // 1.0 excludes U+FFFE and U+FFFF.
    return !isControl && unit != Mark && unit < 0xFFFE && !IsHighSurrogate(unit) && !IsLowSurrogate(unit);
}

std::optional<char16_t> ReadCode(VObj::CUnicodeStringView digits) {
    uint32_t code = 0;
    for (const char16_t digit : digits) {
        // Only capital digits count, so "␛000a" is left as it is.
        const std::size_t value = Digits.find(digit);
        if (value == VObj::CUnicodeStringView::npos) {
            return std::nullopt;
        }
        code = code * 16 + static_cast<uint32_t>(value);
    }
    return digits.size() == CodeLength ? std::optional(static_cast<char16_t>(code)) : std::nullopt;
}

}  // namespace

VObj::CUnicodeString EscapeText(VObj::CUnicodeStringView text) {
    VObj::CUnicodeString escaped;
    escaped.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char16_t unit = text[i];
        if (IsPlain(unit)) {
            escaped += unit;
        } else if (IsHighSurrogate(unit) && i + 1 < text.size() && IsLowSurrogate(text[i + 1])) {
            escaped += {unit, text[++i]};
        } else {
            escaped += {Mark, Digits[unit >> 12], Digits[unit >> 8 & 15], Digits[unit >> 4 & 15], Digits[unit & 15]};
        }
    }
    return escaped;
}

VObj::CUnicodeString UnescapeText(VObj::CUnicodeString text) {
    std::size_t end = text.find(Mark);
    for (std::size_t i = end; i < text.size(); ++i) {
        const VObj::CUnicodeStringView rest(text);
        const auto unit = text[i] == Mark ? ReadCode(rest.substr(i + 1, CodeLength)) : std::nullopt;
        // Works in place, as end never overtakes i. In "a␛0007b" the code's unit goes to index 1,
        // i moves on to 6, "b" goes to index 2, and the length becomes 3.
        text[end++] = unit.value_or(text[i]);
        i += unit ? CodeLength : 0;
    }
    // Without a mark, end is npos: the loop has not run, and the text keeps its size.
    text.resize(std::min(end, text.size()));
    return text;
}

}  // namespace Kavari
