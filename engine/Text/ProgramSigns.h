#pragma once

#include <TextLayout/Letters.h>

namespace TextLayout {

/// Whether a line has signs that only programs, their settings and commands have, or nothing but signs.
inline bool HasSignOfProgram(VObj::CUnicodeStringView line) {
    constexpr VObj::CUnicodeStringView parts[] = {u"()", u");", u"::", u" //", u";//", u" --", u"&&"};
    const auto has = [=](VObj::CUnicodeStringView part) { return line.find(part) != line.npos; };
    const bool isBlank = has(u"___");  // to be filled in
    return line.find_first_of(u"{}=\\<>~") != line.npos || (!isBlank && has(u"_")) || line.starts_with(u"//") ||
           line.starts_with(u"# ") || line.starts_with(u"$ ") || std::ranges::any_of(parts, has) ||
           std::ranges::none_of(line, [](char16_t unit) { return IsLetter(unit) || IsDigit(unit); });
}

}  // namespace TextLayout
