#pragma once

#include <TextLayout/Letters.h>

namespace OcrExport {

/// Letters that are set as small capitals, as programs show them.
struct CShownCapitals {
    VObj::CUnicodeString text;
    /// Their size, against that of the text.
    double scale = 1;
};

/// The first ones of a text, as many as are equally large.
inline CShownCapitals ShowSmallCapitals(VObj::CUnicodeStringView text) {
    constexpr double scale = 0.8;
    const bool isSmall = !text.empty() && TextLayout::IsSmallLetter(text.front());
    const auto end =
        std::ranges::find_if(text, [=](char16_t unit) { return TextLayout::IsSmallLetter(unit) != isSmall; });
    CShownCapitals shown{VObj::CUnicodeString(text.begin(), end), isSmall ? scale : 1};
    std::ranges::transform(shown.text, shown.text.begin(), TextLayout::ToCapital);
    return shown;
}

}  // namespace OcrExport
