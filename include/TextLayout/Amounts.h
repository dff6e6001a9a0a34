#pragma once

#include <TextLayout/Letters.h>

namespace TextLayout {

/// Whether a text has a number with two decimals, as prices do. Dates go on with further numbers.
constexpr bool HasAmount(VObj::CUnicodeStringView text) {
    const auto isDigit = [&](std::size_t i) { return i < text.size() && IsDigit(text[i]); };
    const auto isPoint = [&](std::size_t i) { return i < text.size() && (text[i] == u'.' || text[i] == u','); };
    for (std::size_t i = 1; i < text.size(); ++i) {
        if (isPoint(i) && isDigit(i - 1) && isDigit(i + 1) && isDigit(i + 2) && !isDigit(i + 3) &&
            !(isPoint(i + 3) && isDigit(i + 4))) {
            return true;
        }
    }
    return false;
}

}  // namespace TextLayout
